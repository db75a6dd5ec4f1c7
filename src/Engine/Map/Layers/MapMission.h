// What a map's author placed for the game: three lists of points, and the view for the loading screen.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/RtlMath.h"

struct MapCamera {
    Vec3 eye, target;
};
struct MapMissionPoint {
    float x, y;
    float heading;   // `heading` and `value` are 0 in the third list
    uint32_t value;  // the client doesn't use it
};
constexpr uint32_t kMapMissionLists = 3;

struct MapMission {
    std::vector<MapMissionPoint> lists[kMapMissionLists];
    MapCamera preview = {};
};

constexpr uint32_t kMapMissionMagic = 0x40010020, kMapMissionVersion = 10;
MapMission MapMissionCreate();
bool MapMissionImport(MapMission& mission, ByteCursor data);  // a list that is too long for `data` stays empty
