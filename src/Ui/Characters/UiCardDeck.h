// Where the cards of a carousel stand: in a row on an arc, which has room for so many and scrolls for the others.
#pragma once

#include <vector>

#include "Base/rtl/RtlMath.h"

struct CardSelectCreate {  // in units of which the control is at least 2 wide
    float cardWidth, cardHeight;
    float edgeDepth, centreDepth;  // of the arc
    float textDepth;               // the larger, the larger the captions
    uint32_t slotCount;
};

class UiCardDeck {
public:
    explicit UiCardDeck(const CardSelectCreate& shape);
    void SetAspect(float aspect);  // of the control
    void SetCount(uint32_t count) { m_count = count; }

    float Position(int32_t card) const;  // from 0 to 1 it is on the arc
    bool IsVisible(int32_t card) const { return Position(card) >= 0 && Position(card) <= 1; }
    struct Place {
        Vec3 point, tangent;
    };
    Place PlaceAt(float position) const;
    float HalfWidth() const { return m_span / 2; }  // of what is seen at depth 0

    void ScrollTo(int32_t card);
    void Advance(float seconds, float pointer);  // near the sides, at -1 and 1, the pointer scrolls it
    float ScrollLimit() const;

private:
    CardSelectCreate m_shape;
    uint32_t m_count = 0;
    float m_span = 2;
    std::vector<Vec3> m_arc;
    MathSmoothDamp m_scroll = {.smoothTime = 0.5f};
};
