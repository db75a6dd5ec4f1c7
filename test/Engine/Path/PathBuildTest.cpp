#include <gtest/gtest.h>

#include "Base/rtl/Crc.h"
#include "test/Engine/Path/TestLand.h"

using namespace IPath;

namespace {

ByteCursor Payload(ByteCursor expanded, uint8_t tag) {
    MsReader in(expanded.subspan(12), MsForm::kBloated);
    while (!in.NextIs(tag)) in.Record(in.Rest()[0]);
    return in.Record(tag).Rest();
}

TestLand FlatChunk() {
    TestLand land = TestLand().Flat(32);
    land.seeds = {{1536, 1536}};
    return land;
}

TEST(PathBuild, AFlatMapGivesTheBytesThatTheServerHas) {
    const std::vector<uint8_t> delivered = {0x4C, 0x70, 0xFE, 0xEE, 0x0C, 0x01, 0x00, 0x00, 0x00,
                                            0x07, 0x01, 0x00, 0x00, 0x00, 0xC0, 0x44, 0x00, 0x00,
                                            0xC0, 0x44, 0x0E, 0xD5, 0x18, 0xDA, 0xB7, 0x00, 0xFF};
    TestLand land = FlatChunk();
    MsProgress progress;
    Array<uint8_t> expanded, written;
    ASSERT_TRUE(PathExpand(land.Sources(), delivered, progress, expanded));
    EXPECT_FLOAT_EQ(progress.position, 1);
    ByteCursor planes = Payload(BytesOf(expanded), kTagPlanes), obstacles = Payload(BytesOf(expanded), kTagObstacles);
    EXPECT_EQ(MsReader(planes.subspan(9)).Many<uint32_t>(8), (std::vector<uint32_t>{1, 5, 2, 3, 4, 2, 0, 0}));
    EXPECT_EQ(CrcCompute(0, planes.data(), planes.size()), 0x8599AA3E);
    EXPECT_EQ(CrcCompute(0, obstacles.data(), obstacles.size()), 0x3243B2EBu);
    EXPECT_TRUE(PathIsCurrent(Import(BytesOf(expanded)).get()));

    PathWriteUnexpandedLayer(land.seeds, PathBuildAndComputeChecksum(land.Sources(), land.seeds).value(), written);
    EXPECT_TRUE(std::ranges::equal(written, delivered));

    land.obstacles = {{{100, 100}, 20}};  // a tree that the server doesn't know
    expanded.Clear();
    ASSERT_TRUE(PathExpand(land.Sources(), delivered, progress, expanded));
    EXPECT_FALSE(PathIsCurrent(Import(BytesOf(expanded)).get()));
}

TEST(PathBuild, SlopeAndDepthDecideWhatIsWalkable) {
    const struct {
        float degrees;  // the slope of the map's east half; above 0 it goes down
        uint32_t flags;
        bool isWalkable;
    } cases[] = {
        // Ground of 33° is only walkable after a gentler slope, but here it begins abruptly.
        {-28, 1 << kMapVersionShift, true}, {-33, 1 << kMapVersionShift, false},
        {-36, 2 << kMapVersionShift, true}, {-47, 2 << kMapVersionShift, false},
        {10, 2 << kMapVersionShift, false}, {60, 2 << kMapVersionShift | kPathLowGroundIsWalkable, true},
    };
    for (auto [degrees, flags, isWalkable] : cases) {
        TestLand land = FlatChunk();
        land.params.flags = flags;
        land.seeds = {{500, 1500}};
        for (uint32_t i = 0; i < land.heights.size(); ++i)
            land.heights[i] = std::max(0.0f, float(i % 32) - 16) * 96 * std::tan(degrees * kMathDegree);
        EXPECT_EQ(PathCanLocate(land.Load().get(), {2600, 1500}), isWalkable) << degrees;
    }
}

TEST(PathBuild, AwkwardWallsLeaveTheTrapezoidsThatTheyShould) {
    const struct {
        const char* name;
        TestLand land;
        size_t trapezoids;
    } cases[] = {
        {"a block",
         TestLand()
             .Wall(TestLand::Box({0, 0, 3000, 3000}))
             .Wall(TestLand::Box({1000, 1000, 2000, 2000}))
             .Seed({100, 100}),
         4},
        {"a seed level with two corners",
         TestLand().Wall({{40, 0}, {20, 30}, {-20, 30}, {-40, 0}, {-20, -30}, {20, -30}}).Seed({0, 0}), 2},
        {"walls that touch",
         TestLand().Wall(TestLand::Box({-10, 11, 0, 20})).Wall(TestLand::Box({0, 0, 10, 25})).Seed({5, 5}), 3},
        {"a wall twice", TestLand().Wall(TestLand::Box({0, 0, 9, 9})).Wall(TestLand::Box({0, 0, 9, 9})).Seed({5, 5}),
         1},
        {"no seed", TestLand().Wall(TestLand::Box({0, 0, 9, 9})), 0},
    };
    for (auto [name, land, trapezoids] : cases) {
        Paths paths = land.Load();
        ASSERT_TRUE(paths) << name;
        EXPECT_EQ(paths->planes[0].trapezoids.size(), trapezoids) << name;
        EXPECT_EQ(PathCanLocate(paths.get(), {5, 5}), trapezoids > 0) << name;
    }
}

TEST(PathBuild, HousesMayShareTheirWalls) {
    TestLand land = TestLand().Flat(32);
    land.seeds = {{60, 60}};
    const Vec4 houses[] = {{400, 500, 600, 600}, {600, 500, 700, 600}, {300, 400, 700, 500}};
    for (const Vec4& house : houses) land.Wall(TestLand::Box(house));
    Paths paths = land.Load();
    ASSERT_TRUE(paths);
    for (float x = 210; x < 800; x += 20)
        for (float y = 310; y < 700; y += 20) {
            const bool isInside =
                std::ranges::any_of(houses, [&](const Vec4& r) { return x > r.x && x < r.z && y > r.y && y < r.w; });
            ASSERT_EQ(PathIsPointOnPath(paths.get(), land.params.rect, {x, y}), !isInside) << x << " " << y;
        }
}

TEST(PathBuild, ABridgeIsEnteredOnlyWhereTheGroundIsFree) {
    Paths paths =
        BridgedRoom().Wall(TestLand::Box({350, 600, 450, 800})).Wall(TestLand::Box({550, 200, 650, 400})).Load();
    ASSERT_TRUE(paths);
    const struct { float y, direction, stop; } cases[] = {{650, -1, 400}, {500, -1, 0}, {350, 1, 600}, {500, 1, 1000}};
    for (auto [y, direction, stop] : cases) {
        PathPoint points[4];
        uint32_t count = PathTrace(paths.get(), {{500, y, 1}}, {direction, 0}, 900, PathTraceMode::kStraight, points);
        ASSERT_GT(count, 0u);
        EXPECT_NEAR(points[count - 1].x, stop, 0.01) << y;
    }
}

TEST(PathBuild, RefusesMapsThatBreakItsRules) {
    const Corners box = TestLand::Box({400, 400, 600, 600});
    const std::pair<const char*, std::function<void(TestLand&)>> faults[] = {
        {"a seed far outside",
         [](TestLand& land) {
             land.seeds = {{200000, 0}};
         }},
        {"a seed beside the map",
         [](TestLand& land) {
             land.seeds.push_back({-500, 100});
         }},
        {"no seed", [](TestLand& land) { land.seeds.clear(); }},
        {"a gap in the planes",
         [&](TestLand& land) {
             land.Wall(box, 2).Seed({500, 500}, 2);
         }},
        {"a prop without a plane",
         [](TestLand& land) {
             land.Wall({{5, 5}}, 1).planeProps = {0, 0};
         }},
        {"a plane without bounds",
         [&](TestLand& land) {
             land.Wall(box, 1).Seed({0, 0}, 1);
         }},
        {"a line without end", [&](TestLand& land) { land.Wall(box).records.pop_back(); }},
        {"ground under a bridge",
         [](TestLand& land) {
             land.Bridge({400, 400, 600, 600}).Seed({500, 500});
         }},
        {"a negative radius",
         [](TestLand& land) {
             land.obstacles = {{{9, 9}, -1}};
         }},
    };
    for (const auto& [name, spoil] : faults) {
        TestLand land = FlatChunk();
        spoil(land);
        EXPECT_FALSE(PathBuildAndComputeChecksum(land.Sources(), land.seeds)) << name;
    }
}

TEST(PathImport, RefusesADamagedLayer) {
    TestLand land = BridgedRoom();
    land.obstacles = {{{100, 2900}, 20}};
    const Array<uint8_t> good = land.Expand();
    ASSERT_TRUE(Import(BytesOf(good)));
    for (size_t size = 0; size < good.Count(); ++size) EXPECT_FALSE(Import(BytesOf(good).first(size))) << size;

    auto inLayer = [&](Tag tag) { return Payload(BytesOf(good), tag).data() - good.Data(); };
    auto inGround = [&](Tag tag) {
        return Payload(BytesOf(good).subspan(size_t(inLayer(kTagPlanes)) - 8), tag).data() - good.Data();
    };
    const struct {
        const char* name;
        ptrdiff_t at;
        std::vector<uint8_t> bytes;
    } damages[] = {
        {"build value", 8, {255, 255, 255, 255}},
        {"no planes", inLayer(kTagPlanes), {0}},
        {"count", inGround(kTagCounts) + 8, {255, 255, 255, 255}},
        {"neighbor", inGround(kTagTrapezoids), {99, 0, 0, 0}},
        {"side portal", inGround(kTagTrapezoids) + 16, {99, 0}},
        {"top below bottom", inGround(kTagTrapezoids) + 20, {0, 0, 0x80, 0xC4}},
        {"infinite bound", inGround(kTagTrapezoids) + 32, {0, 0, 0x80, 0x7F}},
        {"root kind", inGround(kTagRoot), {3}},
        {"vertex", inGround(kTagSegmentNodes) + 4, {99}},
        {"child", inGround(kTagPointNodes) + 4, {99, 0, 0, 0x80}},
        {"kind of child", inGround(kTagPointNodes) + 4, {0, 0, 0, 0xC0}},
        {"leaf", inGround(kTagLeaves), {99}},
        {"portal list", inGround(kTagPortalList), {99}},
        {"run", inGround(kTagPortals), {9}},
        {"prop table", inLayer(kTagProps), {3}},
        {"obstacle cell", inLayer(kTagObstacles) + 6, {2}},
    };
    for (const auto& damage : damages) {
        Array<uint8_t> bytes = good;
        std::ranges::copy(damage.bytes, bytes.Data() + damage.at);
        EXPECT_FALSE(Import(BytesOf(bytes))) << damage.name;
    }

    for (PathingRecord& record : land.records) record.portalId = 7;  // four portals claim to be one pair
    ASSERT_FALSE(land.Expand().IsEmpty());
    EXPECT_FALSE(land.Load());
}

}  // namespace
