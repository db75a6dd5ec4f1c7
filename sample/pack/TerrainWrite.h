// Writes the bytes of a terrain layer whose landscape is finished.
#pragma once

#include "Engine/Terrain/TrnData.h"
#include "sample/pack/Terrain.h"

struct TerrainSettings {
    float sun = 40;  // the height above the western horizon, in degrees
    uint32_t viewChunks = 8;
    TrnShine shine;
    std::vector<uint8_t> groundSurfaces;  // surface codes, one for each ground
};

// Sets the layer's bytes, and rounds its heights to the values that the game will read.
void TerrainWriteBytes(TerrainLayer& layer, const TerrainSettings& settings,
                       std::span<const TerrainShadowCaster> casters);
