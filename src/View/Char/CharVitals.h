// A character's meters and status as the player sees them. They lag behind the server's reports.
#pragma once

#include "View/Char/AvCharData.h"
#include "View/Char/CharHealthBar.h"
#include "View/Char/CharTimers.h"
#include "View/Stage/AvNotices.h"

class CharVitals {
public:
    CharVitals(AvCharView& view, CharData& reported) : m_view(view), m_reported(reported), m_shown(reported) {}

    CharData& Reported() { return m_reported; }
    const CharData& Reported() const { return m_reported; }
    CharData& Shown() { return m_shown; }
    const CharData& Shown() const { return m_shown; }

    void SetMetersToReported();  // called when nothing is left to show
    // `shownDelta` is the number to show, `actualDelta` how much the meter has changed. The two differ at its limits.
    void ChangeHealth(AgentId source, float shownDelta, float actualDelta, uint32_t skill, AvFloatKind kind);
    void DrawBar(std::vector<HGrModel>& drawn);
    float BarHeightAboveHead() const;  // how far the bar reaches above the head, or 0 if none is shown

private:
    bool ShowsBar() const;
    void ShowHealthChange(AgentId source, float shownDelta, uint32_t skill, AvFloatKind kind) const;

    AvCharView& m_view;
    CharData& m_reported;
    CharData m_shown;
    CharHealthBar m_bar;
};
