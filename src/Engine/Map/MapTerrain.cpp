#include "Engine/Map/MapTerrain.h"

#include "Engine/Map/MapObject.h"

namespace {

const TrnTerrain& Terrain() { return *MapCurrent().terrain; }

}  // namespace

Vec2 MapGetTerrainCellSize(TrnCellKind kind) { return TrnGetCellSize(kind); }
GridRect MapGetTerrainSampleRect() { return TrnGetSampleRect(Terrain()); }

bool MapTerrainWorldRectToSamples(const Vec4& rect, uint32_t alignment, GridRect& samples, TrnSamplePlace* center,
                                  TrnSize* span) {
    return TrnWorldRectToSamples(Terrain(), rect, alignment, samples, center, span);
}

TiledGridIter<float> MapTerrainCursorInit(const GridRect& samples) { return TrnMapCursorInit(Terrain(), samples); }

TiledGridIter<uint8_t> MapTerrainByteCursorInit(const GridRect& samples) {
    return TrnMapByteCursorInit(Terrain(), samples);
}

std::span<const int32_t> MapGetTerrainTypeSurfaces() { return TrnGetTypeSurfaces(Terrain()); }
std::span<const uint16_t> MapGetTerrainTexTable() { return TrnGetAverageColors(Terrain()); }

HGrTexture MapGetTerrainLightTexture(TrnSamplePlace sample, uint32_t& level) {
    return TrnTerrainGetLightTexture(Terrain(), sample, level);
}
