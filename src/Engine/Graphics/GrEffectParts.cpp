#include "Engine/Graphics/GrEffectParts.h"

#include "Engine/Graphics/GrMaterial.h"

namespace {

float Mix(float a, float b, float t) { return a + (b - a) * t; }
GrArgb Mix(GrArgb a, GrArgb b, float t) {
    GrArgb mixed = 0;
    for (uint32_t shift = 0; shift < 32; shift += 8)
        mixed |= uint32_t(Mix(float(a >> shift & 0xFF), float(b >> shift & 0xFF), t)) << shift;
    return mixed;
}

template <class T>
Array<T> Sample(std::span<const GrKey<T>> keys, const GrSampling& sampling) {
    EdCheck(!keys.empty());
    Array<T> samples;
    samples.Reserve(sampling.count);
    size_t next = 0;
    for (uint32_t i = 0; i < sampling.count; ++i) {
        const float time = i > 0 ? float(i) / sampling.perSecond : 0;  // a single sample has a rate of 0
        while (next < keys.size() && keys[next].time <= time) ++next;
        if (next == 0) {
            samples.Add(keys.front().value);
        } else if (next == keys.size()) {
            samples.Add(keys.back().value);
        } else {
            const GrKey<T>& before = keys[next - 1];
            const GrKey<T>& after = keys[next];
            samples.Add(Mix(before.value, after.value, (time - before.time) / (after.time - before.time)));
        }
    }
    return samples;
}

}  // namespace

float GrRandomUnit() { return float(RandomGetU15()) * (1.0f / 32767); }
float GrRandomSigned() { return float(RandomGetU15()) * (2.0f / 32767) - 1; }

Vec3 GrSpread::DrawVector() const {
    if (IsAlwaysZero()) return {};
    Vec3 v;
    float lengthSq;
    do {
        v.z = GrRandomSigned();
        v.y = GrRandomSigned();
        v.x = GrRandomSigned();
        lengthSq = Vec3LengthSquared(v);
    } while (lengthSq > 1 || (m_min != 0 && lengthSq == 0));
    // If the range begins at 0, `v` is only scaled, so that the points fill the whole ball evenly. Otherwise, `v` gets
    // a random length, and therefore needs a direction.
    return v * (m_min == 0 ? m_span : Draw() / MathFastSqrt(lengthSq));
}

uint32_t GrClampAndCountIntervals(float& time, float interval, float life, uint32_t most) {
    if (time > life) {
        const float late = (time - life) / interval;
        // Where this rounds up, it also leaves out a particle that has nearly faded. That particle may be the only one
        // if a life is shorter than an interval, so then this rounds down.
        time -= (interval > life ? std::floor(late) : std::nearbyint(late)) * interval;
    }
    float count = std::floor(time / interval);
    if (count <= float(most)) return uint32_t(std::fmax(count, 0));
    time = std::fmod(time, interval) + float(most) * interval;  // forgets the intervals that are too many
    return most;
}

Array<GrArgb> GrSampleKeys(std::span<const GrKey<GrArgb>> keys, const GrSampling& sampling) {
    return Sample(keys, sampling);
}
Array<float> GrSampleKeys(std::span<const GrKey<float>> keys, const GrSampling& sampling) {
    return Sample(keys, sampling);
}

GrEffectWriter::GrEffectWriter(const CIGrDynGeometry& geometry, const GrDynOutput& out) : m_out(out) {
    EdCheck(out.format == kGrEffectFormat && out.vertexCount == geometry.GetVertexCount() &&
            out.indexCount == geometry.GetIndexCount());
}

void GrEffectWriter::SetColor(GrArgb color) {
    m_color = m_out.materialFlags & kGrMaterialHalfColors ? color >> 1 & 0x7F7F7F7F : color;
}

void GrEffectWriter::AddVertex(const Vec3& position, Vec2 texture) {
    const struct {
        Vec3 position;
        GrArgb color;
        Vec2 texture;
    } vertex = {position, m_color, texture};
    EdCheck(m_vertices < m_out.vertexCount);
    MemCopy(static_cast<uint8_t*>(m_out.vertices) + sizeof vertex * m_vertices, &vertex, sizeof vertex);
    ++m_vertices;
}

void GrEffectWriter::AddTriangle(uint32_t a, uint32_t b, uint32_t c) {
    EdCheck(m_indices + 3 <= m_out.indexCount);
    uint16_t* to = m_out.indices + m_indices;
    to[0] = uint16_t(a);
    to[1] = uint16_t(b);
    to[2] = uint16_t(c);
    m_indices += 3;
}
