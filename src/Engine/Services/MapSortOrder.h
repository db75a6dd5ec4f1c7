// The order in which parts of the world are drawn, after everything opaque and before the translucent parts of models.
// The layers of a map share these values of GrSortOrder.
#pragma once

#include "Base/rtl/Types.h"

enum MapSortOrder : uint32_t {
    kMapSortSky = 3,
    kMapSortOnGround = 4,  // marks and footprints
    kMapSortSun = 4,       // behind the ground, so it doesn't matter whether the marks are drawn first
    kMapSortWater = 5,
    kMapSortFoam = 6,
    kMapSortCloudDome = 7,
    kMapSortClouds = 8,
    kMapSortSmoke = 9,
    kMapSortFireworks = 10,
};
