// Pictures all around some points of a map. What shines mirrors the nearest.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTypes.h"

constexpr uint32_t kCubeMapIsForFigures = 1;
struct CubeMapSample {
    Vec3 position;
    uint32_t flags;
    Owned<HGrTextureCube> texture;  // null where nothing is drawn
};

struct CubeMapLayer {
    std::vector<CubeMapSample> samples;
    Owned<HGrTextureCube> grey;  // for a map without any
};

constexpr uint32_t kCubeMapMagic = 0x45425543, kCubeMapVersion = 2;
bool CubeMapImport(CubeMapLayer& layer, ByteCursor data);  // a picture that is of no use becomes white

const CubeMapSample* CubeMapFindNearest(const CubeMapLayer& layer, const Vec3& point);  // null: there is none
HGrTextureCube CubeMapGetForPoint(CubeMapLayer& layer, const Vec3& point);              // it stays the layer's
HGrTextureCube CubeMapGet(const CubeMapLayer& layer, uint32_t slot);  // a new handle, or null. Slot 1 is the first
