// The terrain layer in its compact and in its expanded form, its codecs, and the compiler that writes it.

#include <gtest/gtest.h>

#include <cmath>

#include "Base/rtl/Crc.h"
#include "Engine/Services/MsChunk.h"
#include "Engine/Terrain/TrnCodecHeight.h"
#include "test/Engine/Terrain/SmallestLayer.h"
#include "test/Engine/Terrain/TerrainStage.h"

namespace {

using Bytes = std::vector<uint8_t>;

std::optional<Bytes> Bloat(const Bytes& delivered, const MapParams& params = kSmallestMap) {
    MsProgress progress;
    Array<uint8_t> expanded;
    if (!TrnDataBloatRun(params, delivered, progress, expanded)) return {};
    return Bytes(expanded.begin(), expanded.end());
}
TrnTerrainPtr Import(const Bytes& expanded, const MapParams& params = kSmallestMap) {
    MsProgress progress;
    return TrnImport(params, expanded, {}, progress);
}
Bytes Changed(Bytes bytes, size_t at, const Bytes& with) {
    std::ranges::copy(with, bytes.begin() + ptrdiff_t(at));
    return bytes;
}

TEST(TerrainData, TheSmallestLayerExpandsAndLoads) {
    const Bytes delivered = SmallestLayer();
    ASSERT_EQ(CrcCompute(0, delivered.data(), delivered.size()), 0x8106E34Cu);
    const Bytes expanded = Bloat(delivered).value();
    EXPECT_EQ(expanded.size(), 7159u);
    EXPECT_EQ(CrcCompute(0, expanded.data(), expanded.size()), 0x492B9A40u);

    const TrnTerrainPtr terrain = Import(expanded);
    ASSERT_TRUE(terrain);
    EXPECT_EQ(terrain->map.heights.At(32, 32), -100);
    EXPECT_EQ(terrain->map.intensity.At(32, 32), 253);
}

TEST(TerrainData, DamagedLayersAreRefused) {
    const Bytes delivered = SmallestLayer(), expanded = Bloat(delivered).value();
    const struct {
        const char* damage;
        size_t at;
        Bytes with;
    } kDelivered[] = {{"version", 4, {16}},
                      {"mark", 9, {0x48}},
                      {"spacing", 10, {95}},
                      {"larger than the map", 12, {1}},
                      {"five codes of one bit", 24, {2, 0xA0}},
                      {"counts of 32 bits", 24, {31}},
                      {"two billion codes", 24, {30, 0xFF, 0xFF, 0xFF, 0xFF}},
                      {"no codes", 25, {0}},
                      {"values without bits", 1184, {0}},
                      {"shadows longer than the layer", 1446, {0xFF, 0xFF, 0xFF, 0xFF}},
                      {"no end", 2122, {8}}},
      kExpanded[] = {{"no width", 13, {0}},
                     {"larger than the map", 13, {64}},
                     {"infinite radius", 21, {0, 0, 0x80, 0x7F}},
                     {"sun behind the zenith", 25, {0, 0, 0xCA, 0x3F}},
                     {"height that isn't a number", 44, {0, 0, 0xC0, 0x7F}},
                     {"height out of range", 44, {0, 0, 0, 0x4B}},
                     {"shadows longer than their record", 6478, {0x21, 2}}};
    for (const auto& [damage, at, with] : kDelivered) EXPECT_FALSE(Bloat(Changed(delivered, at, with))) << damage;
    for (const auto& [damage, at, with] : kExpanded) EXPECT_FALSE(Import(Changed(expanded, at, with))) << damage;
    for (size_t size = 0; size < delivered.size(); size += 37)
        EXPECT_FALSE(Bloat({&delivered[0], &delivered[size]})) << size;
    for (size_t size = 0; size < expanded.size(); size += 73)
        EXPECT_FALSE(Import({&expanded[0], &expanded[size]})) << size;
}

TEST(TerrainData, WhatAFileLeavesOutHasDefaults) {
    Bytes delivered = Changed(SmallestLayer(), 158 + 33, {200});  // a ground type that no table has
    delivered.resize(1445);                                       // no shadows
    delivered.push_back(kMsTagEnd);
    const TrnTerrainPtr terrain = Import(Bloat(delivered).value(), {kSmallestMap.rect, kTrnHasShineTexture});
    ASSERT_TRUE(terrain);
    EXPECT_EQ(TrnGetSampleTypes(*terrain).At(1, 1), 200);
    EXPECT_EQ(TrnGetSampleSurface(*terrain, {1, 1}), 0);
    EXPECT_EQ(TrnGetAverageColors(*terrain)[200], 0xFFFF);
    TrnUpdateFrame(*terrain, {100, 100, -500}, {});
    std::vector<HGrModel> models;
    EXPECT_EQ(TrnCollectModels(*terrain, {}, models), 1u);
}

// The bits are written by hand, because the compiler and the decoder could share a mistake.
TEST(TerrainData, HeightsDecodeWithLongCodesAndEscapes) {
    std::string bits =
        "1111111111110110"
        "0001"
        "0000001111101000"
        "0000"  // the means begin at -10, and the escaped differences at 1000
        "00000000"
        "110000001000000000"  // one code each of 1, 2 and 9 bits: 0, 10 and 110000000
        "1000000000"
        "1111111111"
        "1000000011"  // the codes are for 0, the escape and 3
        "11"
        "110000000"
        "00"
        "101"
        "00000000000";
    bits.append(63 * 17, '0');
    Bytes bytes((bits.size() + 7) / 8 + 1);
    for (size_t i = 0; i < bits.size(); ++i) bytes[i / 8] |= uint8_t((bits[i] == '1') << (7 - i % 8));
    std::vector<float> tile(kTileArea);
    ByteCursor cursor = bytes;
    ASSERT_TRUE(TrnHeightDecode(cursor, tile));
    EXPECT_EQ(cursor.size(), 1u);
    EXPECT_EQ((std::vector{tile[0], tile[3], tile[3 * 32], tile[3 * 32 + 3], tile[4]}),
              (std::vector<float>{-7 - 3 - 1001, -7 + 3 - 1001, -7 - 3 + 1001, -7 + 3 + 1001, -10}));
}

TEST(TerrainData, ShadowsAreStoredAsRuns) {
    TrnShadowImage image, decoded;
    for (uint32_t x = 0; x < kTrnShadowSide; ++x) image.Set(x, 0);
    for (uint32_t x = 1; x <= 254; ++x) image.Set(x, 1);
    for (uint32_t x = 1; x <= 255; ++x) image.Set(x, 2);
    const Bytes runs = TrnCodecShadowEncode(image);
    EXPECT_EQ(Bytes(&runs[0], &runs[12]), (Bytes{0, 255, 18, 1, 254, 17, 1, 255, 1, 16, 255, 18}));
    EXPECT_TRUE(TrnCodecShadowDecode(runs, decoded));
    EXPECT_TRUE(decoded == image);
    EXPECT_FALSE(TrnCodecShadowDecode(Changed(runs, 2, {19}), decoded));
    EXPECT_FALSE(TrnCodecShadowDecode(std::span(runs).first(runs.size() - 1), decoded));
}

TEST(TerrainData, SlopesTowardTheSunAreBrighter) {
    auto light = [](const std::function<float(uint32_t, uint32_t)>& altitude) {
        TrnTerrainPtr terrain = MakeTerrain(1, 1, altitude);
        TrnUpdateFrame(*terrain, {}, {});
        TrnTexSetLight(*terrain, {.elevation = 57 * 1.5707964f / 254});
        TrnUpdateFlush(*terrain);
        return terrain->map.intensity;
    };
    const auto slope = light([](uint32_t column, uint32_t) { return -16 * float(column); });
    EXPECT_EQ((Bytes{slope.At(9, 9), slope.At(0, 9)}), (Bytes{238, 226}));
    const auto peak = light([](uint32_t column, uint32_t row) { return column == 5 && row == 6 ? -90.0f : 0; });
    EXPECT_EQ((Bytes{peak.At(20, 20), peak.At(5, 6), peak.At(4, 6), peak.At(6, 6), peak.At(5, 5)}),
              (Bytes{208, 208, 252, 0, 201}));
}

TEST(TiledGrid, RunsVisitEverySampleOnce) {
    TiledGrid<uint32_t> grid(96, 33 * 32);  // the last column needs two blocks
    const GridRect all = {0, 0, 97, 33 * 32 + 1};
    all.ForEach([&](uint32_t x, uint32_t y) { grid.At(x, y) = y * 97 + x; });
    uint32_t next = 0;
    for (TiledGridIter runs(grid, all); runs.y < all.endRow; TiledGridIterNextRun(runs))
        for (uint32_t sample : runs.run) ASSERT_EQ(sample, next++);
    EXPECT_EQ(next, 97 * all.endRow);

    std::vector<size_t> sizes;
    for (TiledGridIter runs(grid, {30, 5, 70, 7}); runs.y < 7; TiledGridIterNextRun(runs))
        sizes.push_back(runs.run.size());
    EXPECT_EQ(sizes, (std::vector<size_t>{2, 32, 6, 2, 32, 6}));
}

TEST(TerrainCompiler, TheGameReadsWhatWasWritten) {
    const TerrainShadowCaster tower = {{1000, 500}, {100, 100}, 0, 400};
    const TerrainLayer layer = TerrainCompile(R"(
        sun 45
        ground grass 7 4
        ground rock 8 16
        level 160
        hill 4500 2300 700 20000   # so steep that its differences need escapes
        cover rock box 0 2000 500 3072)",
                                              {0, 0, 6144, 3072}, {&tower, 1});
    const TrnTerrainPtr terrain = LoadTerrain({layer.bytes, {}, layer.rect});
    ASSERT_TRUE(terrain);
    TrnSize size;
    EXPECT_EQ(TrnCopyHeights(*terrain, size), layer.sampleZ);
    EXPECT_EQ(layer.GroundZ({500, 500}), -160);
    EXPECT_LT(layer.GroundZ({4500, 2300}), -15000);
    EXPECT_EQ(TrnGetSampleSurface(*terrain, {2, 2}), 16);  // in the north-west
    EXPECT_EQ(TrnGetSampleSurface(*terrain, {2, 30}), 4);

    TrnUpdateFrame(*terrain, {3000, 0, -500}, {});
    const std::pair<Vec2, bool> kShadows[] = {{{1350, 500}, true},  {{1650, 500}, false}, {{750, 500}, false},
                                              {{1350, 750}, false}, {{5900, 2300}, true}, {{3300, 2300}, false},
                                              {{3000, 0}, false}};
    for (const auto& [place, isDark] : kShadows)
        EXPECT_EQ(TrnIsPointLit(*terrain, place), isDark) << place.x << " " << place.y;
}

TEST(TerrainCompiler, MistakesAreReported) {
    for (const char* source :
         {"level 5", "ground a 1 0\ncover b", "ground a 1 0\nhill 0 0 0 5", "ground a 1 0\nlevel 40000"})
        EXPECT_THROW(TerrainCompile(source, kSmallestMap.rect), std::runtime_error) << source;
}

}  // namespace
