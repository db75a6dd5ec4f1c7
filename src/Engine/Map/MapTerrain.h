// The current map's ground, sample by sample, for code that draws a picture of it. Terrain.h explains each call.
#pragma once

#include "Engine/Terrain/Terrain.h"

Vec2 MapGetTerrainCellSize(TrnCellKind kind);
GridRect MapGetTerrainSampleRect();
bool MapTerrainWorldRectToSamples(const Vec4& rect, uint32_t alignment, GridRect& samples,
                                  TrnSamplePlace* center = nullptr, TrnSize* span = nullptr);
TiledGridIter<float> MapTerrainCursorInit(const GridRect& samples);        // visits the heights
TiledGridIter<uint8_t> MapTerrainByteCursorInit(const GridRect& samples);  // visits the types of ground

// Tables, indexed by the type of the ground.
std::span<const int32_t> MapGetTerrainTypeSurfaces();
std::span<const uint16_t> MapGetTerrainTexTable();  // average colours, RGB 565

HGrTexture MapGetTerrainLightTexture(TrnSamplePlace sample, uint32_t& level);  // a new handle, or null
