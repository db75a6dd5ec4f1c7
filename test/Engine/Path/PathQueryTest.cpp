#include <gtest/gtest.h>

#include "Engine/Path/PeApi.h"
#include "Engine/Path/PeMesh.h"
#include "test/Engine/Path/TestLand.h"

namespace {

using Way = std::vector<MapPoint>;

template <class Query>
Way Ask(Query query) {
    PathPoint points[16];
    return {points, points + query(std::span(points))};
}
Way Route(const Paths& paths, MapPoint from, MapPoint to, float costBound = 10000) {
    return Ask([&](auto points) { return PathFindPath(paths.get(), {from}, {to}, costBound, points); });
}
Way Trace(const Paths& paths, MapPoint from, Vec2 direction, float distance, PathTraceMode mode) {
    return Ask([&](auto points) { return PathTrace(paths.get(), {from}, direction, distance, mode, points); });
}
constexpr auto kSliding = PathTraceMode::kSliding, kStraight = PathTraceMode::kStraight;

testing::AssertionResult Is(const Way& way, const Way& expected, float tolerance = 0.005f) {
    if (std::ranges::equal(way, expected, [&](MapPoint a, MapPoint b) {
            return std::hypot(a.x - b.x, a.y - b.y) <= tolerance && a.plane == b.plane;
        }))
        return testing::AssertionSuccess();
    testing::AssertionResult failure = testing::AssertionFailure();
    for (MapPoint point : way) failure << "(" << point.x << ", " << point.y << ", " << point.plane << ") ";
    return failure;
}

TestLand Courtyard() {
    return TestLand()
        .Wall(TestLand::Box({0, 0, 3000, 3000}))
        .Wall(TestLand::Box({1000, 1000, 2000, 2000}))
        .Seed({100, 100});
}

TEST(PathRoute, LeadsRoundABlockOrAsFarAsItCan) {
    Paths paths = Courtyard().Load();
    const MapPoint start = {500, 1500};
    EXPECT_TRUE(Is(Route(paths, start, {2500, 1500}), {{1000, 1000}, {2000, 1000}, {2500, 1500}}));
    EXPECT_TRUE(Is(Route(paths, start, {1030, 1500}), {{999.99f, 1500}}));
    EXPECT_TRUE(Is(Route(paths, start, {1500, 1500}), {{1000, 1500.5f}}));
    EXPECT_TRUE(Is(Route(paths, start, {2500, 1500}, 100), {{600, 1500.1f}}));
    EXPECT_TRUE(Is(Route(paths, {1060, 1500}, start), {}));

    PathPoint one[1];
    EXPECT_EQ(PathFindPath(paths.get(), {start}, {{2500, 1500}}, 10000, one), 1u);
    EXPECT_EQ(one[0].Place(), (Vec2{1000, 1000}));
}

TEST(PathRoute, CrossesABridgeUnlessThatIsDisabled) {
    Paths paths = BridgedRoom().Load();
    const Way over = {{400, 500, 1}, {600, 500, 0}, {900, 500, 0}};
    EXPECT_TRUE(Is(Route(paths, {100, 500}, {900, 500}), over));
    EXPECT_TRUE(Is(Trace(paths, {100, 500}, {1, 0}, 800, kStraight), over, 1));
    // A click on the ground under the deck leads onto the deck.
    EXPECT_TRUE(Is(Route(paths, {100, 500}, {500, 500, 0}), {{400, 500, 1}, {500, 500, 1}}));

    PathDisablePlane(paths.get(), 1);
    EXPECT_TRUE(Is(Route(paths, {100, 500}, {900, 500}), {{400, 300}, {600, 300}, {900, 500}}));
    EXPECT_TRUE(Is(Trace(paths, {100, 500}, {1, 0}, 800, kStraight), {{400, 500.3f}}));
    EXPECT_TRUE(Is(Route(paths, {500, 500, 1}, {900, 500}), {{600, 500, 0}, {900, 500, 0}}));
    PathEnablePlane(paths.get(), 1);
    EXPECT_TRUE(Is(Route(paths, {100, 500}, {900, 500}), over));
}

TEST(PathRoute, EntersABridgeInAStraightShoreWhereItIsNearest) {
    TestLand land = TestLand().Flat(32);
    land.seeds = {{300, 300}};
    Paths paths = land.Wall(TestLand::Box({1400, 800, 1900, 1000}))
                      .Bridge({1400, 1000, 1900, 1400})
                      .Wall(TestLand::Box({1400, 1400, 1900, 2500}))
                      .Load();
    ASSERT_TRUE(paths);
    EXPECT_TRUE(Is(Route(paths, {1450, 500}, {1650, 1350, 1}), {{1400, 800}, {1400, 1000, 1}, {1650, 1350, 1}}));
    // These routes lead along the shore, right beside the bridge.
    EXPECT_TRUE(Is(Route(paths, {1398, 1050}, {1401, 1395, 1}), {{1400, 1050, 1}, {1401, 1395, 1}}));
    EXPECT_TRUE(Is(Route(paths, {1400, 1150, 1}, {1399.5f, 1300}), {{1400, 1150}, {1399.5f, 1300}}));
}

TEST(PathRoute, ALineOnTheGroundIsAWallWithoutGroundBehindItAndCanBeOneWay) {
    TestLand land = TestLand().Wall(TestLand::Box({0, 0, 1000, 1000})).Seed({100, 100});
    land.records.push_back({{500, 1100}, 0, kPathingPortal | kPathingOpenOnFirstSide, 9});
    land.records.push_back({{500, -100}, 0, kPathingLast});
    Paths paths = land.Load();
    EXPECT_TRUE(Is(Route(paths, {100, 500}, {900, 500}), {{500, 500.4f}}));
    EXPECT_TRUE(Is(Trace(paths, {100, 500}, {0.8f, 0.6f}, 5000, kSliding), {{500, 800}, {500, 1000}}));

    paths = land.Seed({900, 100}).Load();
    EXPECT_TRUE(Is(Route(paths, {100, 500}, {900, 500}), {{500, 500}, {900, 500}}));
    // The line can only be crossed in the other direction, so no route leads back. Instead, the result is a straight
    // walk, which ignores the line and ends at the wall.
    EXPECT_TRUE(Is(Route(paths, {900, 500}, {100, 500}), {{500, 500.4f}, {0, 500.9f}}));
}

TEST(PathTrace, SlidesAlongWallsAndRoundTheirEnds) {
    Paths paths = Courtyard().Load();
    EXPECT_TRUE(
        Is(Trace(paths, {500, 1500}, {0.8f, 0.6f}, 1000, kSliding), {{1000, 1875}, {1000, 2000}, {1200, 2150}}));
    EXPECT_TRUE(Is(Trace(paths, {900, 500}, {0.6f, 0.8f}, 3000, kSliding), {{1275, 1000}, {2000, 1000}, {2990, 2320}}));
    EXPECT_TRUE(Is(Trace(paths, {900, 500}, {0.6f, 0.8f}, 3000, kStraight), {{1275, 1000}}));

    paths = TestLand().Wall({{700, 500}, {400, 200}, {-300, 400}, {-200, 200}, {100, -900}}).Seed({0, 10}).Load();
    EXPECT_EQ(std::ranges::count(Trace(paths, {0, 10}, {-0.8f, 0.6f}, 2500, kSliding), MapPoint{-200, 200}), 1);
}

TEST(PathQuery, WhatIsNotFiniteIsNowhere) {
    TestLand land = Courtyard();
    land.obstacles = {{{600, 500}, 20}};
    Paths paths = land.Load();
    const Vec4& rect = land.params.rect;
    Circle hit;
    for (float wild : {NAN, INFINITY, -INFINITY}) {
        EXPECT_FALSE(PathCanLocate(paths.get(), {wild, 500}));
        EXPECT_FALSE(PathIsPointOnPath(paths.get(), rect, {wild, 500}));
        EXPECT_TRUE(Is(Route(paths, {wild, 500}, {500, 500}), {}));
        EXPECT_TRUE(Is(Route(paths, {500, 500}, {wild, 500}), {}));
        EXPECT_TRUE(Is(Trace(paths, {500, 500}, {wild, 0}, 100, kSliding), {}));
        EXPECT_EQ(PathIntersectObstacles(paths.get(), rect, {wild, 500}, {1, 0}, 10, rect, hit), INFINITY);
        EXPECT_EQ(PathIntersectObstacles(paths.get(), rect, {500, 500}, {wild, 0}, 10, rect, hit), INFINITY);
    }
}

TEST(PathQuery, APointInAnObstacleOrOffTheGroundIsNotOnThePath) {
    TestLand land = Courtyard();
    land.obstacles = {{{1020, 500}, 30}};
    Paths paths = land.Load();
    const struct {
        MapPoint point;
        bool isOn, isLocated;
    } cases[] = {{{999, 1500}, true, true},  {{1010, 1500}, false, true}, {{1060, 1500}, false, false},
                 {{1040, 500}, false, true}, {{1050, 500}, true, true},   {{500, 500, 1}, false, false}};
    for (auto [point, isOn, isLocated] : cases) {
        EXPECT_EQ(PathIsPointOnPath(paths.get(), land.params.rect, point), isOn) << point.x;
        EXPECT_EQ(PathCanLocate(paths.get(), point), isLocated) << point.x;
    }
}

TEST(PathQuery, ADiscMeetsTheFirstObstacleOnItsWay) {
    TestLand land = Courtyard();
    land.obstacles = {{{2600, 500}, 30}, {{2400, 500}, 40}, {{700, 500}, 0}};
    Paths paths = land.Load();
    const Vec4 all = land.params.rect;
    const struct {
        Vec2 start, move;
        Vec4 bounds;
        float time, radius;
    } cases[] = {
        {{350, 500}, {100, 0}, all, 20, 40},      {{350, 500}, {100, 0}, {0, 0, 900, 900}, INFINITY, 0},
        {{2360, 500}, {1, 0}, all, 0, 40},        {{2360, 500}, {-1, 0}, all, INFINITY, 0},
        {{350, 551}, {100, 0}, all, INFINITY, 0}, {{2360, 500}, {0, 0}, all, INFINITY, 0},
    };
    for (auto [start, move, bounds, time, radius] : cases) {
        Circle hit;
        float found = PathIntersectObstacles(paths.get(), all, start, move, 10, bounds, hit);
        EXPECT_TRUE(found == time || std::abs(found - time) < 0.001) << found;
        EXPECT_EQ(hit.radius, radius);
    }

    land.obstacles.assign(300, {{500, 500}, 5});
    EXPECT_EQ(land.Load()->obstacles.circles.size(), 255u);
}

TEST(PathQuery, PlanesKnowTheirProps) {
    TestLand land = Courtyard();
    Paths paths =
        land.Bridge({100, 200, 300, 300}, 5).Bridge({100, 400, 300, 500}, 5).Bridge({100, 600, 300, 700}, 7).Load();
    EXPECT_EQ(PathGetProp(paths.get(), 2), (PathPropPlaneId{5, 1}));
    EXPECT_EQ(PathGetProp(paths.get(), 0), PathPropPlaneId{});
    EXPECT_EQ(PathGetProp(paths.get(), 500), PathPropPlaneId{});
    EXPECT_EQ(PathFindPropPlane(paths.get(), 7, 0), 3u);
    EXPECT_EQ(PathFindPropPlane(paths.get(), 5, 2), 0u);
}

TEST(PathQuery, TheCoverageGridShowsTheGround) {
    PathBlockedGrid grid = PathGetCoverageGrid(Courtyard().Load().get(), {0, 0, 3072, 3072});
    ASSERT_EQ(grid.cells.size(), 32u * 32);
    for (uint32_t i = 0; i < grid.cells.size(); ++i) {
        float fromBlock =
            std::max(std::abs(float(i % 32) * 96 + 48 - 1500), std::abs(3072 - float(i / 32) * 96 - 48 - 1500));
        if (std::abs(fromBlock - 500) < 96 || fromBlock > 1404) continue;  // a cell on a rim may count either way
        EXPECT_EQ(grid.cells[i], fromBlock < 500) << i;
    }
}

class PathMesh : public testing::Test {
protected:
    PathMesh() {
        const PeLoop loops[] = {{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}},
                                {{400, 300}, {400, 800}, {600, 800}, {600, 300}}};
        PeMesh::Write(25, loops, bytes);
        mesh = PeImport(BytesOf(bytes));
    }
    ~PathMesh() override { PeDestroy(mesh); }

    Array<uint8_t> bytes;
    PeAdapter* mesh;
};

TEST_F(PathMesh, KeepsAnAgentsWidthFromTheWalls) {
    auto route = [&](MapPoint to) {
        return Ask([&](auto points) { return PeFindPath(mesh, {100, 500}, to, points); });
    };
    EXPECT_TRUE(Is(route({900, 500}), {{100, 500}, {400, 289}, {600, 289}, {900, 500}}));
    EXPECT_TRUE(Is(route({500, 500}), {}));

    auto trace = [&](Vec2 move, PathTraceMode mode) {
        return Ask([&](auto points) { return PeTrace(mesh, {290, 400}, move, mode, points); });
    };
    EXPECT_TRUE(Is(trace({50, 0}, kSliding), {{340, 400}}));
    EXPECT_TRUE(Is(trace({200, 100}, kStraight), {{390, 450}}));
    EXPECT_TRUE(Is(trace({200, 100}, kSliding), {{390, 450}, {390, 550}}));
    EXPECT_TRUE(Is(trace({400, 1000}, kSliding), {{390, 650}, {390, 990}}));

    float altitude;
    EXPECT_TRUE(PeQueryAltitude(mesh, {100, 100}, altitude));
    EXPECT_EQ(altitude, -25);
    EXPECT_FALSE(PeQueryAltitude(mesh, {500, 500}, altitude));
    EXPECT_EQ(altitude, 0);
}

TEST_F(PathMesh, OtherKindsAreIgnoredAndDamagedMeshesRefused) {
    EXPECT_TRUE(PeIsLoaded(mesh));
    EXPECT_FALSE(PeImport(BytesOf(bytes).first(30)));
    for (ByteCursor foreign : {BytesOf(bytes).subspan(1), ByteCursor()}) {
        PeAdapter* inert = PeImport(foreign);
        EXPECT_FALSE(PeIsLoaded(inert));
        PeDestroy(inert);
    }
}

}  // namespace
