// Where a character meets the ground: steps, dust and footprints, the water that it wades in, and its shadow.
#pragma once

#include "Base/rtl/Owned.h"
#include "View/Char/CharTimers.h"
#include "View/Marks/AvShadow.h"

class CharFeet {
public:
    explicit CharFeet(AvCharView& view) : m_view(view) {}

    void PlanSteps(int32_t sequenceIndex);  // plans the steps until the sequence ends or repeats
    void UpdateWater();
    uint32_t WaterWakeSequence() const;

    // A silhouette is drawn from the model, which advances the model's time for this frame.
    void DrawShadow(float seconds, bool& hasAdvancedModelTime);
    void DropShadow() { m_shadow.Reset(); }
    void FadeOutShadow(float duration) { AvShadowFadeOut(m_shadow, duration); }
    void CancelShadowFadeOut() { AvShadowFadeOut(m_shadow, 0); }

private:
    void Step(uint32_t foot);
    uint32_t Surface() const;

    AvCharView& m_view;
    bool m_isInWater = false, m_isDeep = false, m_isMoving = false, m_hasWake = false;
    Owned<HShadow> m_shadow;
};
