// The positions of a carousel's cards: a row along an arc. If there are too many cards for the arc, the row scrolls.
#pragma once

#include <vector>

#include "Base/rtl/RtlMath.h"

// Lengths are in units of the carousel's 3D scene. At depth 0, at least 2 units are visible from left to right.
struct CardSelectCreate {
    float cardWidth, cardHeight;
    // The arc's ends lie at `edgeDepth`. Its middle lies beyond `centreDepth`, especially in wide controls.
    float edgeDepth, centreDepth;
    float textDepth;     // a factor for the size of the captions
    uint32_t slotCount;  // how many cards the arc has room for
};

class UiCardDeck {
public:
    explicit UiCardDeck(const CardSelectCreate& shape);
    void SetViewAspect(float aspect);  // the control's width divided by its height
    void SetCount(uint32_t count) { m_count = count; }

    float ArcFraction(int32_t card) const;  // 0 is the arc's left end, 1 its right; the card is hidden beyond them
    bool IsVisible(int32_t card) const { return ArcFraction(card) >= 0 && ArcFraction(card) <= 1; }
    struct Place {
        Vec3 point, tangent;
    };
    Place PlaceAt(float arcFraction) const;
    float HalfViewWidth() const { return m_viewWidth / 2; }  // half of the width that is visible at depth 0

    void ScrollIntoView(int32_t card);
    // While the pointer is near the left edge (-1) or the right edge (1) of the carousel, the row scrolls by itself.
    void AdvanceScroll(float seconds, float pointerX);
    float ScrollLimit() const;  // how far the row can scroll each way; 1: the whole arc

private:
    CardSelectCreate m_shape;
    uint32_t m_count = 0;
    float m_viewWidth = 2;                           // the width that is visible at depth 0
    std::vector<Vec3> m_arc;                         // points from left to right
    MathSmoothDamp m_scroll = {.smoothTime = 0.5f};  // added to the position of each card
};
