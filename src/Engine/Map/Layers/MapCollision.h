// Invisible walls, such as those along a map's rim. The walls are only read when a map is first loaded, because its
// paths are built then.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Path/PathSources.h"

// Flags of a corner: whether characters can pass the edge that begins there, and from which side.
enum CollisionFlags : uint8_t { kCollisionOpenOnFirstSide = 1, kCollisionOpenOnSecondSide = 2 };
struct CollisionCorner {
    Vec2 place;
    uint8_t flags;
};
using MapCollision = std::vector<std::vector<CollisionCorner>>;

constexpr uint32_t kCollisionMagic = 0xFA9A8550, kCollisionVersion = 0;
std::optional<MapCollision> CollisionImport(ByteCursor data);
void CollisionAppendObstacles(const MapCollision& walls, std::vector<PathingRecord>& records,
                              std::vector<Vec2>& portalEnds);
