// Invisible walls, such as those along a map's rim. They are only read when a map is loaded for the first time, and its
// path maps are built.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Path/PathSources.h"

// Whether walkers can pass the edge that begins at a corner, and from which side.
enum CollisionFlags : uint8_t { kCollisionOpenOnFirstSide = 1, kCollisionOpenOnSecondSide = 2 };
struct CollisionCorner {
    Vec2 place;
    uint8_t flags;
};
using MapCollision = std::vector<std::vector<CollisionCorner>>;

constexpr uint32_t kCollisionMagic = 0xFA9A8550;
std::optional<MapCollision> CollisionImport(ByteCursor data);
void CollisionAppendObstacles(const MapCollision& walls, std::vector<PathingRecord>& records,
                              std::vector<Vec2>& portalEnds);
