#include "View/Marks/AvRibbon.h"

#include <algorithm>
#include <utility>

namespace {

constexpr size_t kNewEdge[] = {2, 5};  // the vertices of a segment's newer edge: `to` in AddSegmentTowards

uint32_t AlphaOf(const AvRibbon::Vertex& vertex) { return vertex.color >> 24; }
GrArgb White(uint32_t alpha) { return alpha << 24 | 0xFFFFFF; }

// Interpolates from `last` to `now`, on the cubic curve that leaves `last` in the direction from `before` to `now`, and
// is straight where it reaches `now`.
Vec3 OnCurve(const Vec3& before, const Vec3& last, const Vec3& now, float t) {
    const float w = (0.75f - 0.25f * t) * t * t;
    return now * (t / 2 + w) + last * (1 - 2 * w) + before * (w - t / 2);
}

}  // namespace

AvRibbon::AvRibbon(const ConstStreak& kind, float growingSeconds, const Edge& start)
    : m_mostSegments(kind.segmentCap),
      m_alpha(kind.alpha),
      m_segmentsPerSecond(float(kind.segmentCap) / growingSeconds),
      m_alphaPerSecond(kind.alpha / kind.fadeSeconds),
      m_before(start),
      m_last(start),
      m_boundsMin(start[0]),
      m_boundsMax(start[0]) {
    IncludeInBounds(start);
}

void AvRibbon::IncludeInBounds(const Edge& edge) {
    for (const Vec3& point : edge) {
        m_boundsMin = {std::min(m_boundsMin.x, point.x), std::min(m_boundsMin.y, point.y),
                       std::min(m_boundsMin.z, point.z)};
        m_boundsMax = {std::max(m_boundsMax.x, point.x), std::max(m_boundsMax.y, point.y),
                       std::max(m_boundsMax.z, point.z)};
    }
}

// Fades all segments, and lists in `m_faded` those that can't be seen any more.
void AvRibbon::AdvanceFading(float seconds) {
    m_faded.clear();
    if (m_segments.empty()) return;
    // In a short frame, alpha falls by less than 1, so the remainder is kept.
    m_alphaOwed = std::min(m_alphaOwed + seconds * m_alphaPerSecond, 255.0f);
    const uint32_t loss = uint32_t(m_alphaOwed);
    m_alphaOwed -= float(loss);
    for (size_t index = 0; index < m_segments.size(); ++index) {
        Segment& segment = m_segments[index];
        for (Vertex& vertex : segment) vertex.color = White(AlphaOf(vertex) - std::min(loss, AlphaOf(vertex)));
        if (AlphaOf(segment[kNewEdge[0]]) || AlphaOf(segment[kNewEdge[1]])) continue;
        m_faded.push_back(index);
        if (m_newest == index) m_newest.reset();
    }
}

void AvRibbon::AddSegmentTowards(const Edge& edge, float fraction) {
    constexpr float kTexturePerSegment = 0.1f;
    const float u = float(m_added++) * kTexturePerSegment;
    Vertex from[2], to[2];
    for (size_t end = 0; end < 2; ++end) {
        from[end] = m_newest ? m_segments[*m_newest][kNewEdge[end]] : Vertex{m_last[end], White(m_alpha), {}};
        from[end].uv = {u, float(1 - end)};
        const float alpha = float(AlphaOf(from[end]));
        to[end] = {OnCurve(m_before[end], m_last[end], edge[end], fraction),
                   White(MathRoundUInt(alpha + (m_alpha - alpha) * fraction)),
                   {u + kTexturePerSegment, float(1 - end)}};
    }
    IncludeInBounds({to[0].position, to[1].position});

    if (m_faded.empty()) {
        m_newest = m_segments.size();
        m_segments.emplace_back();
    } else {
        m_newest = m_faded.back();
        m_faded.pop_back();
    }
    m_segments[*m_newest] = {from[1], from[0], to[0], from[1], to[0], to[1]};
}

bool AvRibbon::Advance(float seconds, const std::optional<Edge>& edge) {
    AdvanceFading(seconds);
    const bool isVisible = m_faded.size() < m_segments.size();
    m_age += seconds;
    const uint32_t due = uint32_t(std::min(float(m_mostSegments), m_segmentsPerSecond * m_age));
    if (due <= m_added) return isVisible || m_added == 0;  // a ribbon without segments has yet to begin
    if (!edge) return false;

    const uint32_t count = due - m_added;
    for (uint32_t step = 1; step <= count; ++step) AddSegmentTowards(*edge, float(step) / float(count));
    m_before = m_last;
    m_last = *edge;
    return true;
}
