// What the paths of a map are made from: its other layers hand this over while the map is expanded.
#pragma once

#include <span>

#include "Engine/Services/MapParams.h"

enum PathingFlags : uint8_t {
    kPathingSeed = 0x1,    // no corner: what is walkable on its plane is reached from here
    kPathingLast = 0x2,    // of its line
    kPathingPortal = 0x4,  // the edge to the next record
    kPathingOpenOnFirstSide = 0x8,
    kPathingOpenOnSecondSide = 0x10,
};

// A corner of a wall or of a portal. Records that follow one another form lines.
struct PathingRecord {
    Vec2 place{};
    int16_t plane = 0;
    uint8_t flags = 0;
    int16_t portalId = 0;  // the same on both planes that it joins
    int16_t otherPlane = 0;
};

// Of MapParams::flags: no triangle of the terrain is too steep or too deep whose first corner is not above height 0.
constexpr uint32_t kPathOutlineFlag = 0x1;

struct PathSources {
    MapParams params;  // the format's version chooses how steep a slope may be

    std::span<const float> heights;  // of the terrain, row by row from the north-west, one world unit apart
    uint32_t heightColumns = 0, heightRows = 0;

    std::span<const PathingRecord> records;  // the collision outlines', then the props': by plane, the ground first
    std::span<const Vec2> portalEnds;        // two for each portal; the terrain is walkable around them
    std::span<const uint16_t> planeProps;    // the prop of each plane; entry 0 stands for the ground
    std::span<const Circle> obstacles;       // the zones' plants of levels 2 to 4; those without a radius don't count
};
