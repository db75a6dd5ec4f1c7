#include <gtest/gtest.h>

#include "Const/Const.h"
#include "Ui/Game/Compass/CompassAIControl.h"
#include "Ui/Game/Compass/CompassMap.h"
#include "Ui/Game/Compass/CompassMarker.h"
#include "Ui/Game/Compass/CompassStrokes.h"
#include "test/Engine/Model/ModelArchive.h"

namespace {

TEST(CompassView, TurnsWithTheCameraAndHoldsWhatIsFarOnTheRim) {
    const struct {
        Vec2 facing, world, shown;
        uint32_t alpha;
    } cases[] = {{{0, 1}, {2250, 0}, {154.69f, 132}, 158},
                 {{0, 1}, {0, 4200}, {110, 215.42f}, 179},
                 {{0, 1}, {0, 9000}, {110, 221.38f}, 191},
                 {{1, 0}, {2250, 0}, {110, 176.69f}, 158}};
    for (const auto& [facing, world, shown, alpha] : cases) {
        CompassView view = {.facing = facing};
        view.SetFrameSize({220, 242});
        EXPECT_NEAR(view.WorldToFrame(world).x, shown.x, 0.01);
        EXPECT_NEAR(view.WorldToFrame(world).y, shown.y, 0.01);
        EXPECT_EQ(CompassMarker::GetAlpha(CompassHypot(view.WorldToDisc(world))), alpha);
        EXPECT_LT(CompassHypot(view.DiscToWorld(view.WorldToDisc(world)) - world), 0.01);
    }
}

TEST(CompassButtons, HangBelowTheDisc) {
    constexpr uint32_t kNone = kCompassNoFlag;
    const struct {
        Vec2 point;
        bool isAnyFlagPlaced;
        uint32_t button;
    } cases[] = {{{85, 31}, false, 0},      {{117, 31}, false, 1},     {{149, 31}, false, 2},
                 {{181, 31}, false, 3},     {{197, 46}, false, kNone}, {{197, 46}, true, CompassAIControl::kClearAll},
                 {{117, 225}, true, kNone}, {{128, 128}, true, kNone}};
    for (const auto& [point, isAnyFlagPlaced, button] : cases)
        EXPECT_EQ(CompassAIControl::FindFlagButton(point, 256, isAnyFlagPlaced), button) << point.x << " " << point.y;
}

// Each block of the map's picture is its own number, so that the test sees which one was copied. The blocks of the
// pattern around the map are kPattern.
struct Terrain : testing::Test {
    static constexpr uint32_t kMinimap = 5000, kWorldMapTile = 5001, kBlocks = 48, kTileBlocks = 128;
    static constexpr uint64_t kPattern = 7777;

    static ImgPicture Load(const char16_t* name) {
        const uint32_t file = FileNameGetId(name);
        const uint32_t blocks = file == kMinimap ? kBlocks : file == kWorldMapTile ? kTileBlocks : 1;
        ImgPicture picture(kImgDxt1, {4 * blocks, 4 * blocks}, 1);
        for (uint32_t i = 0; i < blocks * blocks; ++i) Blocks(picture)[i] = blocks > 1 ? i : kPattern;
        return picture;
    }
    static uint64_t* Blocks(const ImgView& picture) { return reinterpret_cast<uint64_t*>(picture.levels[0]); }
    uint64_t At(int32_t x, int32_t y) const { return Blocks(terrain.GetPicture())[(y & 127) / 4 * 32 + (x & 127) / 4]; }

    ModelArchive files;
    CompassTerrain terrain{{{-9216, -9216, 9216, 9216}, kMinimap}, Load};
};

TEST_F(Terrain, IsRenewedOnlyWhenThePlayerLeavesItsWindow) {
    EXPECT_TRUE(terrain.Update({1000, 2000}));
    EXPECT_EQ(terrain.GetLoadedPartOfMap(), (CompassTerrain::MapTexelRect{32, 0, 160, 128}));
    EXPECT_EQ(At(156, 8), 2 * kBlocks + 39);
    EXPECT_FALSE(terrain.Update({1100, 2100}));

    EXPECT_TRUE(terrain.Update({-9000, 9000}));
    EXPECT_EQ(terrain.GetLoadedPartOfMap(), (CompassTerrain::MapTexelRect{-64, -64, 64, 64}));
    EXPECT_EQ(At(4, 4), kBlocks + 1);
    EXPECT_EQ(At(60, 4), kBlocks + 15);  // this block is kept from the old window
    EXPECT_EQ(At(-4, 4), kPattern);
    EXPECT_EQ(At(4, -64), kPattern);
}

TEST_F(Terrain, ShowsPicturesWhoseFilesArriveLate) {
    ConstLoadTable(ConstFile::kWorldMap, "world\tlevel\tcolumn\trow\tfile\n0\t0\t0\t0\t5001\n");
    const auto loadIfHere = [](const char16_t* name) {
        return FileExists(FileNameGetId(name)) ? Load(name) : ImgPicture();
    };
    for (const auto& [file, blocksPerRow] : {std::pair{kMinimap, kBlocks}, {kWorldMapTile, kTileBlocks}}) {
        const uint32_t minimap = file == kMinimap ? kMinimap : 0;
        terrain = {{.bounds = {-9216, -9216, 9216, 9216}, .minimap = minimap, .onWorld = {0, 0, 192, 192}}, loadIfHere};
        EXPECT_TRUE(terrain.Update({1000, 2000}));
        EXPECT_FALSE(terrain.Update({1000, 2000}));
        files.Put(file, "has arrived");
        EXPECT_TRUE(terrain.Update({1000, 2000}));
        EXPECT_EQ(At(156, 8), 2 * blocksPerRow + 39);
    }
}

struct Strokes : testing::Test {
    std::vector<std::pair<uint32_t, std::vector<ChCliCompassPoint>>> sent;
    CompassStrokes strokes{[this](uint32_t id, std::span<const ChCliCompassPoint> points) {
        sent.emplace_back(id, std::vector(points.begin(), points.end()));
    }};
};

TEST_F(Strokes, AreSentTogetherAndFade) {
    strokes.Begin({-300, 6720}, 0);
    strokes.Extend({0, 0}, 10);
    strokes.Extend({960, 0}, 30);
    EXPECT_FALSE(strokes.Finish({4800, -96}));
    strokes.Update(249);
    EXPECT_TRUE(sent.empty());
    strokes.Update(1);
    EXPECT_EQ(sent, (decltype(sent){{7, {{-3, 70}, {10, 0}, {50, -1}}}}));
    strokes.Update(4751);
    EXPECT_EQ(strokes.Count(), 0u);
}

TEST_F(Strokes, ADoubleClickCountsAsOneClick) {
    for (bool isFirst : {true, false}) {
        strokes.Begin({96, 96}, 0);
        EXPECT_EQ(strokes.Finish({96, 96}), isFirst);
    }
    strokes.Update(250);
    ASSERT_EQ(sent, (decltype(sent){{7, {{1, 1}}}}));
    EXPECT_TRUE(strokes.IsRemoteClick({3, 7, sent[0].second}));  // as the other players get it
    EXPECT_EQ(strokes.Count(), 0u);
}

TEST_F(Strokes, WaitTheWholeTimeEvenAfterALongFrame) {
    strokes.Update(250);
    strokes.Begin({0, 0}, 0);
    strokes.Extend({96, 0}, 30);
    strokes.Update(249);
    EXPECT_TRUE(sent.empty());
    strokes.Update(1);
    EXPECT_EQ(sent.size(), 1u);
}

TEST_F(Strokes, SurviveAPauseAndALongFrame) {
    strokes.Begin({0, 0}, 0);
    strokes.Update(6000);
    for (uint32_t i = 1; i < 20; ++i) strokes.Extend({96.0f * float(i), 0}, 6000 + 30 * i);
    EXPECT_FALSE(strokes.Finish({0, 96}));
    strokes.Update(600);
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent[0].second.size(), 16u);
    EXPECT_EQ(sent[1].second.back(), (ChCliCompassPoint{0, 1}));
}

}  // namespace
