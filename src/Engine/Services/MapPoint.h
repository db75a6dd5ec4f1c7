// A place where one can stand. Plane 0 is the ground; the others are the walkable parts of props, as a bridge's deck.
#pragma once

#include "Base/rtl/RtlMath.h"

struct MapPoint {
    float x = 0, y = 0;
    uint32_t plane = 0;

    Vec2 Place() const { return {x, y}; }
    bool operator==(const MapPoint&) const = default;
};

// With a note of where the path map last found it, which saves the next search. Others only carry the note along.
struct MapPathPoint : MapPoint {
    uint32_t hint = 0;  // 0: none
};
