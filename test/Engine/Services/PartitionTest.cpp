#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Engine/Services/BitArray2d.h"
#include "Engine/Services/Partition.h"
#include "Engine/Services/Polygon.h"

namespace {

struct Thing {
    PartitionRecord place;
};
using Things = Partition<Thing, &Thing::place>;
using Found = std::vector<Thing*>;

Found Near(Things& things, const Vec4& rect) {
    Found found;
    things.VisitNear(rect, [&](Thing* thing) { found.push_back(thing); });
    return found;
}

TEST(Partition, RowsCountFromTheNorthAndBordersAddNoCell) {
    Things things({-3072, 0, 3072, 3072}, 16);
    const std::pair<Vec4, PartitionCellRect> cases[] = {
        {{-3000, 2000, -2900, 2100}, {0, 0, 1, 1}},
        {{0, 0, 1536, 1536}, {2, 1, 3, 2}},
        {{-9000, -9000, 9000, 9000}, {0, 0, 4, 2}},
        {{3072, 0, 4000, 100}, {}},
        {{10, 10, 10, 500}, {}},
        {PartitionSquare({INFINITY, INFINITY}, 5), {}},
        {PartitionSquare({NAN, 100}, 5), {}},
    };
    for (auto [rect, cells] : cases) EXPECT_EQ(things.ClipRect(rect), cells) << rect.x;
    EXPECT_EXIT(Things({0, 0, 256 * 192, 192}, 2), testing::ExitedWithCode(1), "");
    EXPECT_EXIT(Things({0, 0, 3072, 3072}, 3), testing::ExitedWithCode(1), "");
}

TEST(Partition, FindsWhatAPlainSearchFindsWhileThingsMove) {
    Things things({0, 0, 3072, 3072}, 2);
    Thing all[20];
    std::mt19937 random(1);
    auto anyRect = [&] {
        return PartitionSquare({float(random() % 3600) - 300, float(random() % 3600) - 300}, float(random() % 900));
    };
    for (int step = 0; step < 2000; ++step) {
        Thing* thing = &all[random() % 20];
        if (step % 10)
            things.Update(thing, anyRect());
        else
            things.Remove(thing);
        Vec4 rect = anyRect();
        PartitionCellRect a = things.ClipRect(rect);
        Found expected, found = Near(things, rect);
        for (Thing& other : all) {
            PartitionCellRect b = other.place.cells;
            if (a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom)
                expected.push_back(&other);
        }
        std::ranges::sort(found);
        ASSERT_EQ(found, expected);
    }
    things.Clear();
    EXPECT_EQ(Near(things, {0, 0, 3072, 3072}), Found{});
}

TEST(Partition, AThingThatMovesKeepsItsTurnAndOneThatGrowsComesLast) {
    Things things({0, 0, 3072, 3072}, 2);
    Thing a, b;
    const Vec4 shared = {200, 10, 210, 20};
    things.Update(&a, {10, 10, 210, 20});
    things.Update(&b, shared);
    things.Update(&a, {200, 10, 400, 20});
    EXPECT_EQ(Near(things, shared), (Found{&a, &b}));
    things.Update(&a, {10, 10, 400, 20});
    EXPECT_EQ(Near(things, shared), (Found{&b, &a}));
}

TEST(Partition, GathersByTheBitsOfTheWindowAlsoForACameraOffTheMap) {
    Things things({0, 0, 30720, 30720}, 16);
    ASSERT_EQ(things.VisibilityLevel(), 3u);
    Thing corner, wide, hidden, far;
    things.UpdateCircle(&corner, {30000, 500}, 10);   // column 19, row 19
    things.Update(&wide, {26200, 400, 28000, 500});   // columns 17 and 18
    things.UpdateCircle(&hidden, {30000, 2000}, 10);  // row 18
    things.UpdateCircle(&far, {20000, 500}, 10);      // column 13
    // The window around the camera begins six cells before the map's first column and row.
    std::vector<uint32_t> seen(50 * 2), mirrored(50 * 2);
    seen[25 * 2] = 1 << 25 | 1 << 24 | 1 << 23 | 1 << 19;
    mirrored[25 * 2] = 1 << 23;
    Found inSet0, inSet1;
    things.GatherVisible({30730, -10}, 5000, {{seen, mirrored}, -96, -96}, inSet0, inSet1);
    EXPECT_EQ(inSet0, (Found{&wide, &corner}));
    EXPECT_EQ(inSet1, Found{&wide});
    EXPECT_TRUE(things.WasGathered(&corner, 0));
    EXPECT_FALSE(things.WasGathered(&corner, 1));
}

TEST(Polygon, KnowsItsInsideAtAnySize) {
    const Vec2 square[] = {{0, 0}, {60000, 0}, {60000, 60000}, {0, 60000}};
    EXPECT_EQ(PolygonWindingNumber({10000, 30000}, square), 1);
    EXPECT_FALSE(PolygonContainsPoint({-10, 30000}, square));
    const Vec2 hook[] = {{0, 0}, {0, 20}, {10, 20}, {10, 10}, {20, 10}, {20, 0}};
    EXPECT_EQ(PolygonWindingNumber({5, 10}, hook), -1);
    EXPECT_FALSE(PolygonContainsPoint({15, 15}, hook));

    Vec2 center;
    float radiusSquared;
    PolygonCentroidRadius(hook, center, radiusSquared);
    EXPECT_EQ(center, (Vec2{10, 10}));
    EXPECT_EQ(radiusSquared, 200);
}

TEST(BitArray2d, GrowsBothWaysWithZeros) {
    BitArray2d array;
    BitArray2dEnsureColumn(array, 1);
    BitArray2dEnsureLevel(array, 2);
    BitArray2dGetLevel(array, 2)[1] = 7;
    BitArray2dEnsureColumn(array, 3);
    BitArray2dEnsureColumn(array, 0);
    EXPECT_EQ(array.levels, (std::vector<std::vector<uint32_t>>{{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 7, 0, 0}}));
    EXPECT_EXIT(BitArray2dGetLevel(array, 3), testing::ExitedWithCode(1), "");
}

}  // namespace
