#include <gtest/gtest.h>

#include <cmath>

#include "test/Engine/Map/MapFrames.h"
#include "test/Engine/Map/TestMaps.h"

namespace {

constexpr MapPathPoint kSouth = {{1536, 500}}, kNorth = {{1536, 2500}}, kOnBridge = {{1536, 1536, 1}};
constexpr uint32_t kBridgeId = 7;
constexpr Vec3 kDown = {0, 0, 1};

class MapQuery : public testing::Test {
protected:
    MapQuery() {
        PutTestModels(files);
        MapLoadByName(files.Put(1, CompileTestMap(kTestMap)));
        MapFrameCollect({{1536, -600, -900}, {1536, 1536, -100}}, 0.1f);
        files.log.clear();
    }
    ~MapQuery() override { MapUnload(); }

    static std::vector<MapPathPoint> Route(const MapPathPoint& from, const MapPathPoint& to) {
        std::vector<MapPathPoint> points(20);
        points.resize(MapFindPath(from, to, 10000, points));
        return points;
    }
    static bool Arrives(const MapPathPoint& from, const MapPathPoint& to) {
        const std::vector<MapPathPoint> route = Route(from, to);
        return !route.empty() && route.back() == to;
    }

    Owned<HGrDevice> device = CreateIdleDevice();
    ModelArchive files;
};

TEST_F(MapQuery, FeetStandOnTheGroundOrOnTheBridge) {
    EXPECT_NEAR(MapGetAltitude(kSouth, 1), -100, 0.5);
    EXPECT_NEAR(MapGetAltitude(kOnBridge, 1), -140, 0.5);
    EXPECT_GT(MapGetAltitude({1536, 1536}, 1), 100);
    EXPECT_EQ(MapGetSurfaceCode(kSouth), 8u);
    EXPECT_EQ(MapGetSurfaceCode(kOnBridge), 40u);
    EXPECT_TRUE(files.log.empty());

    float altitude;
    EXPECT_FALSE(MapQueryAltitude({1536, 500, 999}, altitude, 1));
    EXPECT_NEAR(altitude, -100, 0.5);
    EXPECT_EQ(MapGetSurfaceCode({1536, 500, 999}), 0u);
    for (float x : {-50.0f, 1e30f, NAN}) {
        files.log.clear();
        EXPECT_TRUE(MapQueryAltitude({x, 500}, altitude, 1));
        EXPECT_NEAR(altitude, -100, 0.5);
        EXPECT_EQ(files.log.size(), 1u);
    }
}

TEST_F(MapQuery, RaysMeetWhatIsNearest) {
    const MapHit deck = MapIntersectSegment({1536, 1536, -1000}, kDown).value();
    EXPECT_EQ(deck.plane, 1u);
    EXPECT_NEAR(deck.point.z, -140, 0.5);
    const MapHit ground = MapIntersectSegment({1000, 500, -1000}, kDown).value();
    EXPECT_EQ(ground.plane, 0u);
    EXPECT_NEAR(ground.point.z, -100, 0.5);
    EXPECT_FALSE(MapIntersectSegment({1000, 500, -1000}, kModelUp));

    float distance = 5000;
    EXPECT_EQ(MapIntersectProps({600, 0, -200}, {0, 1, 0}, distance), 0u);
    EXPECT_NEAR(distance, 500, 2);
    EXPECT_EQ(MapGetPropModelName(0), FileIdToName(kTestHut).text);
    distance = 5000;
    EXPECT_FALSE(MapIntersectProps({600, 0, -320}, {0, 1, 0}, distance));
}

TEST_F(MapQuery, HutsAndBanksBlockTheSight) {
    float fraction;
    EXPECT_TRUE(MapQuerySight({600, 0, -150}, {600, 1000, -150}, 0, fraction));
    EXPECT_NEAR(fraction, 0.5, 0.01);
    const Vec3 above = {600, 100, -200}, below = {600, 1100, 300};  // the line meets the ground before the hut
    EXPECT_TRUE(MapQuerySight(above, below, kMapSightSolid | kMapSightTerrain, fraction));
    EXPECT_NEAR(fraction, 0.2, 0.01);
    EXPECT_FALSE(MapQuerySight({900, 100, -200}, {900, 1100, 300}, kMapSightSolid, fraction));
}

TEST_F(MapQuery, RoutesLeadRoundHutsAndWallsAndOverTheBridge) {
    EXPECT_TRUE(MapIsPathDataInSync());
    EXPECT_EQ(Route(kSouth, {{1000, 300}}).size(), 1u);
    EXPECT_FALSE(MapIsPointOnPath({{600, 600}}));
    EXPECT_NEAR(MapGetPathDistance({{600, 300}}, {{600, 900}}, 5000, false), 200 + 2 * std::hypot(100, 200), 10);
    EXPECT_EQ(MapGetPathDistance({{600, 300}}, {{600, 900}}, 5000, true), 600);
    EXPECT_EQ(MapGetPathDistance({{600, 300}}, {{600, 900}}, 100, false), 101);

    MapPathPoint stop[4];
    ASSERT_EQ(MapTracePath({{2000, 600}}, {800, 0}, MapTrace::kStraight, stop), 1u);
    EXPECT_NEAR(stop[0].x, 2400, 2);

    const std::vector<MapPathPoint> route = Route({{400, 900}}, {{400, 2500}});
    EXPECT_TRUE(std::ranges::count(route, 1u, &MapPoint::plane));
    EXPECT_EQ(route.back().Place(), (Vec2{400, 2500}));
}

TEST_F(MapQuery, TheServerClosesABridgeButNeverTheGround) {
    MapSetPropPathPlane(kBridgeId, 5, false);
    EXPECT_TRUE(Arrives(kOnBridge, kNorth));
    MapSetPropPathPlane(kBridgeId, 0, false);
    EXPECT_FALSE(Arrives(kSouth, kNorth));
    MapSetPropPathPlane(kBridgeId, 0, true);
    EXPECT_TRUE(Arrives(kSouth, kNorth));
}

TEST_F(MapQuery, TheAuthorsPointsAreKept) {
    EXPECT_EQ(MapGetMissionPointCount(0), 0u);
    const MapMissionPoint* point = MapGetMissionPoint(1, 0);
    ASSERT_TRUE(point);
    EXPECT_EQ(std::tuple(point->x, point->y, point->value), std::tuple(100, 200, 3u));
    EXPECT_NEAR(point->heading, 1.5708, 0.02);
    EXPECT_EQ(MapGetMissionPoint(2, 0)->y, 400);
    EXPECT_EQ(MapGetMissionPoint(2, 1), nullptr);
}

TEST_F(MapQuery, TheCameraMayBeAnywhere) {
    constexpr float kFar = 2e9f;  // a cinematic's script can name such places
    for (const Vec3 eye : {Vec3{kFar, 0, 0}, {0, -kFar, 0}, {0, 0, kFar}, {0, 0, -kFar}, {-kFar, kFar, -kFar}})
        MapFrameCollect({eye, eye + Vec3{1000, 2000, 3000}}, 0.1f);
}

}  // namespace
