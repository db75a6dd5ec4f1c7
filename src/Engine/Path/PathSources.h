// The data from which a map's paths are built. The other layers provide it when the map is expanded.
#pragma once

#include <span>

#include "Engine/Services/MapParams.h"

enum PathingFlags : uint8_t {
    kPathingSeed = 0x1,               // not a corner, but a point from which the walkable part of its plane is found
    kPathingLast = 0x2,               // the last corner of its line
    kPathingPortal = 0x4,             // the edge to the next record is a portal
    kPathingOpenOnFirstSide = 0x8,    // can be entered from the right, seen along the line
    kPathingOpenOnSecondSide = 0x10,  // can be entered from the left
};

// A corner of a wall or of a portal. Records that follow one another form lines.
struct PathingRecord {
    Vec2 place{};
    int16_t plane = 0;
    uint8_t flags = 0;
    int16_t portalId = 0;  // the same on both planes that the portal joins
    int16_t otherPlane = 0;
};

// A bit of MapParams::flags. If it is set, a triangle of the terrain whose first corner is at height 0 or below is
// always walkable, even if the triangle is steep or deep.
constexpr uint32_t kPathLowGroundIsWalkable = 0x1;

struct PathSources {
    MapParams params;  // the format version decides how steep walkable ground may be

    std::span<const float> heights;  // of the terrain, row by row from the north-west, kTrnCellSize apart
    uint32_t heightColumns = 0, heightRows = 0;

    // Walls and portals: first those of the collision outlines, then those of the props. Grouped by plane, the ground
    // first.
    std::span<const PathingRecord> records;
    std::span<const Vec2> portalEnds;      // two for each portal; the terrain between them is always walkable
    std::span<const uint16_t> planeProps;  // the prop of each plane; entry 0 stands for the ground
    std::span<const Circle> obstacles;     // the larger plants of the zones; those without a radius are ignored
};
