// A place where characters can stand. Plane 0 is the ground; the others are the walkable parts of props, such as the
// deck of a bridge.
#pragma once

#include "Base/rtl/RtlMath.h"

struct MapPoint {
    float x = 0, y = 0;
    uint32_t plane = 0;

    Vec2 Place() const { return {x, y}; }
    bool operator==(const MapPoint&) const = default;
};

// A point that also says in which trapezoid the path layer found it.
struct MapPathPoint : MapPoint {
    uint32_t hint = 0;  // the trapezoid's id + 1; 0: none
};
