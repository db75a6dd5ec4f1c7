// The triangles of a streak: segments that are added at a steady rate along the path of a moving edge, and fade one by
// one.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "Const/ConstEffect.h"
#include "Engine/Graphics/GrTypes.h"

class AvRibbon {
public:
    struct Vertex {
        Vec3 position;
        GrArgb color;  // only the alpha matters
        Vec2 uv;
    };
    using Segment = std::array<Vertex, 6>;  // two triangles
    using Edge = std::array<Vec3, 2>;

    AvRibbon(const ConstStreak& kind, float growingSeconds, const Edge& start);

    // `edge` is the current position of the edge, if it is known. Returns false when the ribbon is over: either all of
    // it has faded, or `edge` was empty while the ribbon still had to grow.
    bool Advance(float seconds, const std::optional<Edge>& edge);

    // In no particular order. Faded segments are reused.
    const std::vector<Segment>& Segments() const { return m_segments; }
    const Vec3& BoundsMin() const { return m_boundsMin; }
    const Vec3& BoundsMax() const { return m_boundsMax; }

private:
    void AdvanceFading(float seconds);
    void AddSegmentTowards(const Edge& edge, float fraction);
    void IncludeInBounds(const Edge& edge);

    const uint32_t m_mostSegments;
    const uint8_t m_alpha;
    const float m_segmentsPerSecond, m_alphaPerSecond;

    float m_age = 0, m_alphaOwed = 0;
    uint32_t m_added = 0;
    Edge m_before, m_last;  // the last two positions at which segments were added
    std::vector<Segment> m_segments;
    std::vector<size_t> m_faded;
    std::optional<size_t> m_newest;
    Vec3 m_boundsMin, m_boundsMax;
};
