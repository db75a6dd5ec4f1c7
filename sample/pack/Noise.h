// Noise that is the same in every run, and soft transitions. Landscapes and their textures are made of these.
#pragma once

#include <algorithm>
#include <cmath>

#include "Base/rtl/RtlMath.h"

// Goes from 0 at `from` to 1 at `to`, without a kink. `to` can be the smaller one.
inline float NoiseSmoothstep(float from, float to, float x) {
    const float share = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
    return share * share * (3 - 2 * share);
}

inline float NoiseAt(int32_t x, int32_t y, uint32_t seed) {  // -1 to 1
    // These factors and shifts let each bit of the input change about half of the hash.
    uint32_t hash = uint32_t(x) * 0x9E3779B1u + uint32_t(y) * 0x85EBCA77u + seed * 0xC2B2AE3Du;
    hash = (hash ^ hash >> 16) * 0x7FEB352Du;
    hash = (hash ^ hash >> 15) * 0x846CA68Bu;
    return float(hash >> 8) / (1 << 23) - 1;
}

// Interpolates between the values of `at` at the four surrounding points with whole coordinates.
template <class At>
float NoiseBetween(Vec2 place, At at) {
    const float left = std::floor(place.x), top = std::floor(place.y);
    const float u = NoiseSmoothstep(0, 1, place.x - left), v = NoiseSmoothstep(0, 1, place.y - top);
    const auto x = int32_t(left), y = int32_t(top);
    return std::lerp(std::lerp(at(x, y), at(x + 1, y), u), std::lerp(at(x, y + 1), at(x + 1, y + 1), u), v);
}

// Fractal noise, about -1 to 1: waves with a length of one unit, and finer ones on top, each layer turned against the
// one before.
inline float NoiseWaves(Vec2 place, uint32_t seed, uint32_t octaves = 3) {
    float sum = 0;
    for (float weight = 0.8f; octaves-- > 0; weight *= 0.45f) {
        const uint32_t layerSeed = seed * 16 + octaves;
        // Turns the place by 37 degrees, and moves it.
        place = {0.8f * place.x - 0.6f * place.y + 17.3f, 0.6f * place.x + 0.8f * place.y + 5.7f};
        sum += weight * NoiseBetween(place, [&](int32_t x, int32_t y) { return NoiseAt(x, y, layerSeed); });
        place *= 2;
    }
    return sum;
}
