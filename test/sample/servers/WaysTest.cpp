#include <gtest/gtest.h>

#include "Base/rtl/Owned.h"
#include "sample/pack/Content.h"
#include "sample/pack/Map.h"
#include "sample/servers/Game/Ways.h"

namespace {

class WaysOnMap : public ::testing::Test {
protected:
    const Ways& Build(const std::string& lines) {
        const std::string map =
            MapCompile("area 0 0 3072 3072\nground grass 1 4\nlevel 50\nwalkable 1500 1500\n" + lines);
        m_world.expandMap = [&](uint32_t) {
            const ContentMapGround expanded = ContentComputeMapGround(1, [&](uint32_t) { return map; });
            return MapGround{expanded.paths, expanded.depthAt, expanded.navMesh};
        };
        return Ways::Of(m_world, 1);
    }

private:
    const Owned<HProfile> m_settings{ProfileCreate()};
    World m_world{m_settings};
};

// Some maps have a floor, which players can't leave. The map's paths reach farther, up to the wall around it.
TEST_F(WaysOnMap, EndAtTheEdgeOfTheMapsFloor) {
    const Ways& ways = Build("mesh 50  500 500  2500 500  2500 2500  500 2500");
    const Place middle = {1500, 1500, 0}, beyondTheWall = {1800, 200, 0};
    const std::pair<Ways::Corners, Vec2> kCases[] = {
        {ways.Trace(middle, 0, -2000), {1500, 510}},
        {ways.Find(middle, beyondTheWall), {1728, 510}},
    };
    for (const auto& [way, end] : kCases) {
        ASSERT_FALSE(way.empty());
        EXPECT_EQ(way.back().x, end.x);
        EXPECT_EQ(way.back().y, end.y);
    }
}

// The way has to be straight, because the clients go straight, too. A search would lead round the end of the wall,
// although the wall isn't in the way.
TEST_F(WaysOnMap, AreStraightIfNothingIsInTheWay) {
    const Ways::Corners way = Build("wall 1300 2400 1900 2300").Find({2300, 1000, 0}, {800, 2500, 0});
    ASSERT_EQ(way.size(), 1u);
    EXPECT_EQ(way.front().x, 800);
}

}  // namespace

TEST(Ways, IgnoreAFloorOfAnUnknownKind) {
    const Owned settings(ProfileCreate());
    World world(settings);
    world.expandMap = [](uint32_t) { return MapGround{{}, {}, {'?', '?', '?', '?'}}; };
    EXPECT_FALSE(Ways::Of(world, 1).Trace({}, 1, 0).empty());
}
