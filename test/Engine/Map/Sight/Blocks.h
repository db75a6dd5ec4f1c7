// Upright blocks on a map of 2 x 2 chunks.
#pragma once

#include "Engine/Map/Sight/Sight.h"

inline SightHull Block(uint32_t flags, const Vec3& half) {
    return {flags,
            {{1, 0, 0, -half.x},
             {-1, 0, 0, -half.x},
             {0, 1, 0, -half.y},
             {0, -1, 0, -half.y},
             {0, 0, 1, -half.z},
             {0, 0, -1, -half.z}}};
}

inline SightPlacement At(const Vec3& place, float scale = 1, uint32_t id = kSightNoId) {
    return {u"block", {{{scale, 0, 0, place.x}, {0, scale, 0, place.y}, {0, 0, scale, place.z}}, kGrMatrixScale}, id};
}

inline std::vector<uint8_t> Expand(std::span<const SightPlacement> placements, const SightHulls& hulls) {
    constexpr uint8_t kDelivered[] = {'T', 'H', 'G', 'S', 2, 0, 0, 0, 255};
    Array<uint8_t> bytes;
    SightBloat(
        kDelivered, {-3072, -3072, 3072, 3072}, placements, [&](const char16_t*) { return hulls; }, bytes);
    return {bytes.begin(), bytes.end()};
}
