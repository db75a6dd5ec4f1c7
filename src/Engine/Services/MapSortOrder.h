// What of the world is drawn after what, between all that is opaque and the translucent parts of models: a part of
// GrSortOrder that the layers of a map share.
#pragma once

#include "Base/rtl/Types.h"

enum MapSortOrder : uint32_t {
    kMapSortSky = 3,
    kMapSortOnGround = 4,  // marks and footprints
    kMapSortSun = 4,
    kMapSortWater = 5,
    kMapSortFoam = 6,
    kMapSortCloudDome = 7,
    kMapSortClouds = 8,
    kMapSortSmoke = 9,
    kMapSortFireworks = 10,
};
