// Helpers for clouds, lightning and streaks: random values, boxes, tables over time, and a writer for vertices.
#pragma once

#include <cmath>
#include <limits>

#include "Base/rtl/Random.h"
#include "Engine/Graphics/GrDyn.h"
#include "Engine/Graphics/GrEffects.h"

constexpr GrFvf kGrEffectFormat = kGrFvfPosition | kGrFvfColor | kGrFvfTexture0;
constexpr uint32_t kGrMostVertices = 65536;  // the most that 16-bit indices can address

float GrRandomUnit();    // 0 to 1, both included
float GrRandomSigned();  // -1 to 1, both included

class GrSpread {
public:
    GrSpread(GrRange range) : m_min(range.min), m_span(range.max - range.min) { EdCheck(range.min <= range.max); }
    float Min() const { return m_min; }
    float Max() const { return m_min + m_span; }
    bool IsAlwaysZero() const { return m_min == 0 && m_span == 0; }
    float Draw() const { return m_span == 0 ? m_min : m_min + m_span * GrRandomUnit(); }
    Vec3 DrawVector() const;  // in any direction, with a length from this range

private:
    float m_min;
    float m_span;
};

struct GrBox {
    Vec3 low = Vec3Splat(std::numeric_limits<float>::infinity());
    Vec3 high = Vec3Splat(-std::numeric_limits<float>::infinity());
    void Add(const Vec3& point) { Add(GrBox{point, point}); }
    void Add(const GrBox& box) {
        low = {std::fmin(low.x, box.low.x), std::fmin(low.y, box.low.y), std::fmin(low.z, box.low.z)};
        high = {std::fmax(high.x, box.high.x), std::fmax(high.y, box.high.y), std::fmax(high.z, box.high.z)};
    }
};

// Returns how many whole intervals fit into `time`, but at most `most`. If `time` is longer than `life`, it is
// shortened to about `life` first, because older particles would already be gone.
uint32_t GrClampAndCountIntervals(float& time, float interval, float life, uint32_t most);

// Tables of values over a particle's life. They have 60 samples per second, but at most `most` in all. Model files may
// give lightning a negative life, which counts as 0.
struct GrSampling {
    GrSampling() = default;
    GrSampling(float life, uint32_t most)
        : count(uint32_t(std::fmin(std::fmax(life * 60, 0.0f), float(most - 1))) + 1),
          perSecond(count > 1 ? float(count - 1) / life : 0) {}
    uint32_t IndexAt(float age) const { return std::min(count - 1, uint32_t(std::nearbyint(perSecond * age))); }

    uint32_t count = 1;
    float perSecond = 0;
};
Array<GrArgb> GrSampleKeys(std::span<const GrKey<GrArgb>> keys, const GrSampling& sampling);
Array<float> GrSampleKeys(std::span<const GrKey<float>> keys, const GrSampling& sampling);

// Writes vertices and indices: exactly as many as the geometry has announced.
class GrEffectWriter {
public:
    GrEffectWriter(const CIGrDynGeometry& geometry, const GrDynOutput& out);
    ~GrEffectWriter() { EdCheck(m_vertices == m_out.vertexCount && m_indices == m_out.indexCount); }

    uint32_t VertexCount() const { return m_vertices; }
    void SetColor(GrArgb color);  // for the vertices that follow
    void AddVertex(const Vec3& position, Vec2 texture);
    void AddTriangle(uint32_t a, uint32_t b, uint32_t c);

private:
    const GrDynOutput& m_out;
    GrArgb m_color = 0;
    uint32_t m_vertices = 0;
    uint32_t m_indices = 0;
};
