#include "Ui/Characters/UiCardDeck.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Base/rtl/EdAssert.h"

UiCardDeck::UiCardDeck(const CardSelectCreate& shape) : m_shape(shape) {
    EdCheck(shape.slotCount > 2);
    SetAspect(1);
}

void UiCardDeck::SetAspect(float aspect) {
    m_span = std::max(1.2f * m_shape.cardHeight * aspect, 2.0f);
    const float radius = (m_shape.cardWidth + m_span) / 2, bulge = m_shape.centreDepth - m_shape.edgeDepth;
    m_arc.resize(m_shape.slotCount - 1);
    for (size_t i = 0; i < m_arc.size(); ++i) {
        const float angle = std::numbers::pi_v<float> * float(i) / float(m_arc.size() - 1);
        m_arc[i] = {-radius * std::cos(angle), 0, m_shape.edgeDepth + bulge * radius * std::sin(angle)};
    }
}

float UiCardDeck::Position(int32_t card) const {
    return 0.5f + (float(card) - (float(m_count) - 1) / 2) / float(m_shape.slotCount - 1) + m_scroll.current;
}

// A Catmull-Rom spline through the arc's points.
UiCardDeck::Place UiCardDeck::PlaceAt(float position) const {
    const auto last = int32_t(m_arc.size()) - 1;
    const int32_t piece = std::min(int32_t(position * float(last)), last - 1);
    const float t = position * float(last) - float(piece), t2 = t * t, t3 = t2 * t;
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

void UiCardDeck::ScrollTo(int32_t card) {
    int32_t first = 0;
    while (first < int32_t(m_count) && !IsVisible(first)) ++first;
    const float position = Position(card);
    if (position >= 0.1f && position <= 0.9f) return;
    const int32_t place = position > 0.9f ? first + int32_t(m_shape.slotCount) - 3 : first + 1;
    m_scroll.target = m_scroll.current - (position - Position(place));
}

float UiCardDeck::ScrollLimit() const {
    if (m_count <= m_shape.slotCount - 2) return 0;
    const auto slots = float(m_shape.slotCount);
    return ((float(m_count) - 1) / 2 - (slots / 2 - 2)) / (slots - 1);
}

void UiCardDeck::Advance(float seconds, float pointer) {
    constexpr float kEdge = 0.75f;
    MathSmoothDampUpdate(m_scroll, seconds);
    if (std::abs(pointer) > kEdge && std::abs(m_scroll.current - m_scroll.target) < 0.001f) {
        const float push = (std::abs(pointer) - kEdge) * 4;
        m_scroll.current -= std::copysign(push * push * 8 / float(m_shape.slotCount) * seconds, pointer);
        m_scroll.target = m_scroll.current;
    }
    for (float* scroll : {&m_scroll.current, &m_scroll.target})
        *scroll = std::clamp(*scroll, -ScrollLimit(), ScrollLimit());
}
