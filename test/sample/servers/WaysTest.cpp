#include <gtest/gtest.h>

#include "Base/rtl/Owned.h"
#include "sample/pack/Content.h"
#include "sample/pack/Map.h"
#include "sample/servers/Game/Ways.h"

// Some maps have a floor, which players can't leave. The map's paths reach farther, up to the wall around it.
TEST(Ways, EndAtTheEdgeOfTheMapsFloor) {
    const std::string map = MapCompile(
        "area 0 0 3072 3072\nground grass 1 4\nlevel 50\nwalkable 1500 1500\n"
        "mesh 50  500 500  2500 500  2500 2500  500 2500");
    const Owned settings(ProfileCreate());
    World world(settings);
    world.expandMap = [&](uint32_t) {
        const ContentMap expanded = ContentExpandMap(1, [&](uint32_t) { return map; });
        return MapGround{expanded.paths, expanded.altitude, expanded.floor};
    };
    const Ways& ways = Ways::Of(world, 1);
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

TEST(Ways, IgnoreAFloorOfAnUnknownKind) {
    const Owned settings(ProfileCreate());
    World world(settings);
    world.expandMap = [](uint32_t) { return MapGround{{}, {}, {'?', '?', '?', '?'}}; };
    EXPECT_FALSE(Ways::Of(world, 1).Trace({}, 1, 0).empty());
}
