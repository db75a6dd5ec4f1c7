// Terrains for tests, made by a function that returns each sample's height, or compiled from a text as maps are.
#pragma once

#include <functional>

#include "Engine/Archive/File.h"
#include "Engine/Terrain/TrnTerrain.h"
#include "sample/pack/Terrain.h"

// The terrain's north-west corner is at (0, 0).
inline TrnTerrainPtr MakeTerrain(uint32_t columns, uint32_t rows,
                                 const std::function<float(uint32_t, uint32_t)>& altitude, uint32_t flags = 0) {
    TrnTerrainPtr terrain = TrnCreate({{0, -float(rows) * kTrnChunkSize, float(columns) * kTrnChunkSize, 0}, flags});
    TrnGetSampleRect(*terrain).ForEach(
        [&](uint32_t column, uint32_t row) { terrain->map.heights.At(column, row) = altitude(column, row); });
    TrnMapComputeChunkBounds(terrain->map);
    return terrain;
}

inline ByteCursor BytesOf(const std::string& bytes) {
    return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

inline TrnTerrainPtr LoadTerrain(const TerrainLayer& layer, uint32_t flags = 0) {
    std::vector<std::u16string> textures;
    for (uint32_t id : layer.textures) textures.push_back(FileIdToName(id).text);
    MsProgress expansion, load;
    Array<uint8_t> expanded;
    if (!TrnDataBloatRun({layer.rect}, BytesOf(layer.bytes), expansion, expanded)) return nullptr;
    return TrnImport({layer.rect, flags}, expanded, textures, load);
}

// Hills over a coast in the south.
constexpr Vec4 kCoastRect = {-9216, -9216, 9216, 9216};
constexpr const char* kCoast = R"(
    sun 33
    shine 14 0.35
    ground sand 1400002 8
    ground grass 1400001 4
    ground meadow 1400007 4
    ground marsh 1400006 12
    ground rock 1400003 16
    ground dirt 1400004 20
    ground paving 1400005 16

    seed 3
    level 220
    rough 130 2600
    hill -2600 900 2300 800
    hill 4200 1500 2000 520
    ridge 2400 1500 -9000 4500 -3000 6500 2500 5200 9000 7000
    hill 2300 -1500 1100 -120
    coast 1700 260 -10000 -2500 -5000 -4500 -500 -3300 4000 -5000 10000 -3000
    flat 300 -300 600 230

    cover grass above 55
    cover meadow above 90 patches 40
    cover marsh within 2300 -1500 700
    cover rock steeper 33
    cover rock above 1400
    path dirt 90 -200 -2900 -500 -1700 300 -300 1200 1200 700 3000 1500 4200
    cover paving box -100 -700 700 100
)";
