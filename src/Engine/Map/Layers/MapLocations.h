// Two lists of places that only the servers use.
#pragma once

#include <array>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"

struct MapLocation {
    float x, y;
    float value;  // from 0 to 65534
    float heading;
};
using MapLocations = std::array<std::vector<MapLocation>, 2>;

bool LocationsImport(MapLocations& locations, ByteCursor expanded);
bool LocationsBloat(ByteCursor delivered, Array<uint8_t>& out);
