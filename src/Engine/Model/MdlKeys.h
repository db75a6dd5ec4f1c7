// Interpolates between the keys of a track.
#pragma once

#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/Format/MdlFileAnim.h"

struct MdlSpan {  // between the key `index` and the next one
    uint32_t index;
    float fraction;
};
MdlSpan MdlFindSpan(std::span<const int32_t> times, int32_t time);
int32_t MdlCurrentTimeInLoop(std::span<const int32_t> times);  // the current time in a track that loops

Vec4 QuatNlerp(const Vec4& a, const Vec4& b, float weight);
void QuatToMatrix(GrMatrixRows& rows, const Vec4& rotation, const Vec3& translation);

constexpr float MdlMix(float a, float b, float weight) { return a + weight * (b - a); }
constexpr Vec3 MdlMix(const Vec3& a, const Vec3& b, float weight) {
    return {MdlMix(a.x, b.x, weight), MdlMix(a.y, b.y, weight), MdlMix(a.z, b.z, weight)};
}
constexpr Vec4 MdlMix(const Vec4& a, const Vec4& b, float weight) {
    return {MdlMix(a.x, b.x, weight), MdlMix(a.y, b.y, weight), MdlMix(a.z, b.z, weight), MdlMix(a.w, b.w, weight)};
}
constexpr uint8_t MdlMix(uint8_t a, uint8_t b, float weight) { return uint8_t(MdlMix(float(a), float(b), weight)); }
constexpr GrColorBytes MdlMix(GrColorBytes a, GrColorBytes b, float weight) {
    return {MdlMix(a.blue, b.blue, weight), MdlMix(a.green, b.green, weight), MdlMix(a.red, b.red, weight)};
}
constexpr GrArgb MdlMix(GrArgb a, GrArgb b, float weight) {
    GrArgb mixed = 0;
    for (int shift = 0; shift < 32; shift += 8)
        mixed |= GrArgb(MdlMix(uint8_t(a >> shift), uint8_t(b >> shift), weight)) << shift;
    return mixed;
}

// The track must have keys.
template <class T>
T MdlEvaluate(const MdlTrack<T>& track, int32_t time) {
    auto [index, fraction] = MdlFindSpan(track.times, time);
    return MdlMix(track.values[index], track.values[index + 1], fraction);
}
inline Vec4 MdlEvaluateRotation(const MdlTrack<Vec4>& track, int32_t time) {
    auto [index, fraction] = MdlFindSpan(track.times, time);
    return QuatNlerp(track.values[index], track.values[index + 1], fraction);
}
