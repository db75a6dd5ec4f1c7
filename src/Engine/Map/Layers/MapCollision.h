// Walls that can't be seen, as at a map's rim. Only the expansion reads them: they become part of the path maps.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Path/PathSources.h"

// The edge that begins at a corner may let walkers through, one way.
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
