#include "Ui/Characters/UiCardDeck.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Base/rtl/EdAssert.h"

UiCardDeck::UiCardDeck(const CardSelectCreate& shape) : m_shape(shape) {
    EdCheck(shape.slotCount > 2);
    SetViewAspect(1);
}

void UiCardDeck::SetViewAspect(float aspect) {
    // The visible height is at least 1.2 times a card's. Wide controls therefore show more from left to right.
    m_viewWidth = std::max(1.2f * m_shape.cardHeight * aspect, 2.0f);
    // Half a card wider than the view on each side, so that cards are out of sight at the arc's ends.
    const float radius = (m_shape.cardWidth + m_viewWidth) / 2, bulge = m_shape.centreDepth - m_shape.edgeDepth;
    m_arc.resize(m_shape.slotCount - 1);  // points of the curve that PlaceAt draws, not the cards' places
    for (size_t i = 0; i < m_arc.size(); ++i) {
        const float angle = std::numbers::pi_v<float> * float(i) / float(m_arc.size() - 1);
        m_arc[i] = {-radius * std::cos(angle), 0, m_shape.edgeDepth + bulge * radius * std::sin(angle)};
    }
}

float UiCardDeck::ArcFraction(int32_t card) const {
    const float middle = (float(m_count) - 1) / 2;
    return 0.5f + (float(card) - middle) / float(m_shape.slotCount - 1) + m_scroll.current;
}

// A Catmull-Rom spline through the arc's points.
UiCardDeck::Place UiCardDeck::PlaceAt(float arcFraction) const {
    const auto last = int32_t(m_arc.size()) - 1;
    const int32_t piece = std::min(int32_t(arcFraction * float(last)), last - 1);
    const float t = arcFraction * float(last) - float(piece), t2 = t * t, t3 = t2 * t;
    // The weights of four neighbouring points, and the derivatives of the weights. Both are halved below.
    const float weights[] = {-t + 2 * t2 - t3, 2 - 5 * t2 + 3 * t3, t + 4 * t2 - 3 * t3, t3 - t2};
    const float slopes[] = {-1 + 4 * t - 3 * t2, -10 * t + 9 * t2, 1 + 8 * t - 9 * t2, 3 * t2 - 2 * t};
    Place place = {};
    for (int32_t i = 0; i < 4; ++i) {
        const Vec3& point = m_arc[size_t(std::clamp(piece + i - 1, 0, last))];
        place.point += point * (weights[i] / 2);
        place.tangent += point * (slopes[i] / 2);
    }
    if (!MathVec3NormalizeInPlace(place.tangent)) place.tangent = {1, 0, 0};
    return place;
}

void UiCardDeck::ScrollIntoView(int32_t card) {
    constexpr float kLeftmost = 0.1f, kRightmost = 0.9f;  // cards between these are in full view
    const float position = ArcFraction(card);
    if (position >= kLeftmost && position <= kRightmost) return;

    // Moves the card to where the second visible card is now, or the last but one. As a rule, the row shows
    // `slotCount - 1` cards.
    int32_t firstVisible = 0;
    while (firstVisible < int32_t(m_count) && !IsVisible(firstVisible)) ++firstVisible;
    const int32_t second = firstVisible + 1, lastButOne = firstVisible + int32_t(m_shape.slotCount) - 3;
    const float wanted = ArcFraction(position > kRightmost ? lastButOne : second);
    m_scroll.target = m_scroll.current - (position - wanted);
}

// The row scrolls until its first or last card is one and a half slots from the arc's end.
float UiCardDeck::ScrollLimit() const {
    if (m_count <= m_shape.slotCount - 2) return 0;
    const auto slots = float(m_shape.slotCount);
    return ((float(m_count) - 1) / 2 - (slots / 2 - 2)) / (slots - 1);
}

void UiCardDeck::AdvanceScroll(float seconds, float pointerX) {
    constexpr float kEdge = 0.75f, kMaxSpeed = 8;  // kMaxSpeed: in slots per second, roughly
    MathSmoothDampUpdate(m_scroll, seconds);
    const bool isAtRest = std::abs(m_scroll.current - m_scroll.target) < 0.001f;
    if (std::abs(pointerX) > kEdge && isAtRest) {
        const float push = (std::abs(pointerX) - kEdge) / (1 - kEdge);
        const float way = push * push * kMaxSpeed / float(m_shape.slotCount) * seconds;
        m_scroll.current -= std::copysign(way, pointerX);
        m_scroll.target = m_scroll.current;
    }
    for (float* scroll : {&m_scroll.current, &m_scroll.target})
        *scroll = std::clamp(*scroll, -ScrollLimit(), ScrollLimit());
}
