// A character's meters and status as the player sees them, which is later than the server reports them.
#pragma once

#include "View/Char/AvCharData.h"
#include "View/Char/CharHealthBar.h"
#include "View/Char/CharTriggers.h"
#include "View/Stage/AvNotices.h"

class CharVitals {
public:
    CharVitals(AvCharView& view, CharData& told) : m_view(view), m_told(told), m_shown(told) {}

    CharData& Told() { return m_told; }
    const CharData& Told() const { return m_told; }
    CharData& Shown() { return m_shown; }
    const CharData& Shown() const { return m_shown; }

    void CatchUp();  // sets the meters to the server's values; called when no effects are left to show
    // `delta` is the change that the player sees as a number, and `applied` the actual change of the meter.
    void ChangeHealth(AgentId source, float delta, float applied, uint32_t skill, AvFloatKind kind);
    void DrawBar(std::vector<HGrModel>& drawn);
    float BarHeight() const;  // how far the bar reaches above the head, or 0 if no bar is shown

private:
    bool ShowsBar() const;
    void ShowHealthChange(AgentId source, float delta, uint32_t skill, AvFloatKind kind) const;

    AvCharView& m_view;
    CharData& m_told;
    CharData m_shown;
    CharHealthBar m_bar;
};
