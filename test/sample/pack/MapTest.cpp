#include <gtest/gtest.h>

#include "sample/pack/MapSource.h"

namespace {

TEST(PackMap, MistakesAreReportedWithTheirLines) {
    const std::pair<const char*, const char*> kCases[] = {
        {"prop house 0 0", "line 3: no such model: house"},
        {"model house 5\nprop house 0 0 facing 90 high", "line 4: this line has no high"},
        {"haze 102030 1 2", "line 3: this belongs to a weather"},
        {"weather day\nlight 808080 1.5 FFFFFF 1", "line 4: 1.5 is not within 0 and 1"},
        {"include other", "line 3: other, line 2: no such weather: fog"},
        {"walkable 0 0\n\nmountain 1 2 3", "line 5: "},
        {"level -50\nmodel rock 5\nscatter rock 3 900 900 500", "there is no room to scatter 3 of 5"},
    };
    for (const auto& [lines, wanted] : kCases) try {
            MapCompile(std::string("area 0 0 3072 3072\nground grass 1 4\n") + lines,
                       {[](const std::string&) { return "\nregion fog nowhere tag 1"; }});
            ADD_FAILURE() << lines;
        } catch (const std::exception& error) {
            EXPECT_TRUE(std::string(error.what()).starts_with(wanted)) << error.what();
        }
}

TEST(PackMap, PropsOfAModelWithALampGiveLight) {
    const std::string land = "area 0 0 3072 3072\nground grass 1 4\nlevel 50\nhill 900 700 400 30\n";
    EXPECT_EQ(MapCompile(land + "model post 5 lamp 60 FF8000 1 60 400\nprop post 900 700 scale 1.5 lift 4"),
              MapCompile(land + "model post 5\nprop post 900 700 scale 1.5 lift 4\nlamp 900 700 94 FF8000 1 60 400"));
}

TEST(PackMap, ACoastHasTheSeaOnItsLeft) {
    const Vec4 rect = {-3072, -3072, 3072, 3072};
    const auto coasts = MapTraceCoasts(TerrainCompile("ground sand 1 4\nlevel -100\nhill 0 0 2000 500", rect), 0);
    ASSERT_EQ(coasts.size(), 1u);
    EXPECT_EQ(coasts[0].front(), coasts[0].back());
    for (size_t i = 1; i < coasts[0].size(); ++i) EXPECT_LE(Vec2Cross(coasts[0][i - 1], coasts[0][i]), 0);
}

// Characters are 72 high. They can walk on a triangle if one of its corners is less than 40 under water.
TEST(PackMap, NobodyWadesIntoTheSeaOverTheirHead) {
    constexpr float kClosed = 40, kMouth = 64;
    for (const char* shore : {"100 500", "450 200", "2200 260"}) {
        const TerrainLayer land = TerrainCompile(
            std::string("ground sand 1 4\nlevel 90\ncoast ") + shore + " -4000 -800 0 900 1500 -900 4000 500",
            {-3072, -3072, 3072, 3072});
        for (uint32_t i = 0; i + land.columns + 1 < land.sampleZ.size(); ++i) {
            if (i % land.columns + 1 == land.columns) continue;
            const float *north = &land.sampleZ[i], *south = north + land.columns;
            for (const auto& [least, most] :
                 {std::minmax({north[0], north[1], south[0]}), std::minmax({north[1], south[0], south[1]})})
                ASSERT_TRUE(least > kClosed || most < kMouth) << shore << " at " << i << ": " << most;
        }
    }
}

}  // namespace
