// Cube maps of the surroundings at some points of a map. Shiny models mirror the nearest one.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTypes.h"

constexpr uint32_t kCubeMapIsForFigures = 1;
struct CubeMapSample {
    Vec3 position;
    uint32_t flags;
    Owned<HGrTextureCube> texture;  // null in a context that draws nothing
};

struct CubeMapLayer {
    std::vector<CubeMapSample> samples;
    Owned<HGrTextureCube> grey;  // used if the map has no cube maps
};

constexpr uint32_t kCubeMapMagic = 0x45425543, kCubeMapVersion = 2;
bool CubeMapImport(CubeMapLayer& layer, ByteCursor data);  // unusable pictures become white

const CubeMapSample* CubeMapFindNearest(const CubeMapLayer& layer, const Vec3& point);  // null if the map has none
HGrTextureCube CubeMapGetForPoint(CubeMapLayer& layer, const Vec3& point);              // owned by the layer
// Returns a new handle, or null. Only slot 1 can have a cube map: the map's first one, if that is meant for figures.
HGrTextureCube CubeMapGet(const CubeMapLayer& layer, uint32_t slot);
