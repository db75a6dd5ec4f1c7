// The bytes of a terrain layer, for a landscape that has its shape.
#pragma once

#include "Engine/Terrain/TrnData.h"
#include "sample/pack/Terrain.h"

struct TerrainSettings {
    float sun = 40;  // degrees
    uint32_t view = 8;
    TrnShine shine;
    std::vector<uint8_t> surfaces;  // of each ground
};

// Sets the layer's bytes, and rounds its altitudes as the game will read them.
void TerrainWrite(TerrainLayer& layer, const TerrainSettings& settings, std::span<const TerrainCaster> casters);
