// Compares routes on random maps with what the walls alone allow. PATH_PICTURE=FILE.tga draws one of the maps.
#include <gtest/gtest.h>

#include <fstream>

#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Path/TestLand.h"

using namespace IPath;

namespace {

constexpr uint32_t kFirstMap = 30, kMaps = 12;  // includes map 35, where a house crosses a wall and leaves a sliver

// Returns whether a line and a wall cross, with the ends of each at least `slack` away from the other.
bool Crosses(Vec2 from, Vec2 to, const PathSegment& wall, double slack) {
    auto straddles = [&](const PathSegment& line, Point a, Point b) {
        double margin = slack * std::hypot(line.Dx(), line.Dy());
        return std::min(line.RightOf(a), line.RightOf(b)) <= -margin &&
               std::max(line.RightOf(a), line.RightOf(b)) >= margin;
    };
    PathSegment way = PathSegment::Between(from, to);
    return from != to && straddles(wall, way.upper, way.lower) && straddles(way, wall.upper, wall.lower);
}

// A fine grid of points, and which of them can be reached from the start.
class Raster {
public:
    static constexpr int kStep = 12, kSide = 3072 / kStep;

    Raster(const RiverLand& land, std::span<const PathSegment> walls) : m_bridge(land.bridge) {
        for (const PathSegment& wall : walls) Block(wall);
        for (Vec2 seed : land.seeds) Flood(IndexOf(seed), m_isSeeded, false);
        Flood(IndexOf(land.seeds[0]), m_isReached, true);
    }
    MapPoint At(int index) const {
        Vec2 place = {float(index % kSide * kStep) + 6.3f, float(index / kSide * kStep) + 6.1f};
        return {place.x, place.y,
                place.x > m_bridge.x && place.x < m_bridge.z && place.y > m_bridge.y && place.y < m_bridge.w};
    }
    bool IsReached(int index) const { return m_isReached[size_t(index)]; }

private:
    static int IndexOf(Vec2 place) { return int(place.y) / kStep * kSide + int(place.x) / kStep; }

    // A wall blocks only the part of a step that is on the wall's plane. Portals are open.
    void Block(const PathSegment& wall) {
        if (wall.portal != PathSegment::kWall) return;
        auto cell = [](double at) { return std::clamp(int(at / kStep), 1, kSide - 1); };
        for (int y = cell(wall.lower.y) - 1; y <= cell(wall.upper.y); ++y)
            for (int x = cell(std::min(wall.upper.x, wall.lower.x)) - 1;
                 x <= cell(std::max(wall.upper.x, wall.lower.x)); ++x)
                for (int isNorth : {0, 1}) {
                    MapPoint a = At(y * kSide + x), b = At(y * kSide + x + (isNorth ? kSide : 1));
                    Vec2 border = isNorth ? Vec2{a.x, a.y + 5.9f} : Vec2{a.x + 5.7f, a.y};
                    for (MapPoint end : {a, b})
                        if ((end.plane == uint32_t(wall.plane) && Crosses(end.Place(), border, wall, 0)) ||
                            (isNorth && a.plane != b.plane))
                            m_isBlocked[isNorth][size_t(y * kSide + x)] = true;
                }
    }
    void Flood(int first, std::vector<bool>& isMet, bool usesBridge) {
        for (std::vector<int> toVisit = {first}; !toVisit.empty();) {
            int at = toVisit.back();
            toVisit.pop_back();
            if (isMet[size_t(at)] || (At(at).plane ? !usesBridge : usesBridge && !m_isSeeded[size_t(at)])) continue;
            isMet[size_t(at)] = true;
            if (at % kSide < kSide - 1 && !m_isBlocked[0][size_t(at)]) toVisit.push_back(at + 1);
            if (at % kSide > 0 && !m_isBlocked[0][size_t(at - 1)]) toVisit.push_back(at - 1);
            if (at / kSide < kSide - 1 && !m_isBlocked[1][size_t(at)]) toVisit.push_back(at + kSide);
            if (at / kSide > 0 && !m_isBlocked[1][size_t(at - kSide)]) toVisit.push_back(at - kSide);
        }
    }

    Vec4 m_bridge;
    std::vector<bool> m_isSeeded = std::vector<bool>(kSide * kSide), m_isReached = m_isSeeded;
    std::vector<bool> m_isBlocked[2] = {m_isSeeded, m_isSeeded};  // steps to the east, and to the north
};

testing::AssertionResult StaysOnGround(PathLayer& paths, std::span<const PathSegment> walls, MapPoint from,
                                       std::span<const PathPoint> way) {
    for (const PathPoint& to : way) {
        MapPoint middle = {(from.x + to.x) / 2, (from.y + to.y) / 2, from.plane};
        Located located = PathLocate(paths, middle);
        bool isOff = !located.trapezoid || std::hypot(located.place.x - middle.x, located.place.y - middle.y) > 1;
        for (const PathSegment& wall : walls)
            isOff |= uint32_t(wall.plane) == from.plane && Crosses(from.Place(), to.Place(), wall, 1);
        if (isOff) return testing::AssertionFailure() << from.x << " " << from.y << " to " << to.x << " " << to.y;
        from = to;
    }
    return testing::AssertionSuccess();
}

TEST(PathRandom, RoutesReachWhatAFloodReachesAndNothingLeavesTheGround) {
    uint32_t overBridge = 0, unreachable = 0;
    for (uint32_t number = kFirstMap; number < kFirstMap + kMaps; ++number) {
        SCOPED_TRACE(number);
        RiverLand land(number);
        PathBuildInput input;
        Paths paths = land.Load();
        ASSERT_TRUE(paths && land.Gather(input));
        Raster raster(land, input.segments);
        const MapPoint start = {land.seeds[0].x, land.seeds[0].y};
        Dice dice{std::mt19937(number)};
        for (int query = 0; query < 100; ++query) {
            int index = int(dice(0, Raster::kSide * Raster::kSide));
            MapPoint goal = raster.At(index);
            PathPoint points[64];
            std::span<PathPoint> route(points, PathFindPath(paths.get(), {start}, {goal}, 1e6, points));
            EXPECT_EQ(!route.empty() && route.back() == goal, raster.IsReached(index)) << goal.x << " " << goal.y;
            EXPECT_TRUE(StaysOnGround(*paths, input.segments, start, route));
            overBridge += std::ranges::count(route, 1u, &PathPoint::plane) > 0;
            unreachable += !raster.IsReached(index);
            if (!raster.IsReached(index)) continue;

            float angle = dice(0, 6.3f);
            uint32_t count = PathTrace(paths.get(), {goal}, {std::cos(angle), std::sin(angle)}, 3000,
                                       PathTraceMode::kSliding, points);
            EXPECT_GT(count, 0u);
            EXPECT_TRUE(StaysOnGround(*paths, input.segments, goal, {points, count}))
                << "slide " << angle << " from " << goal.x << " " << goal.y;
        }
    }
    EXPECT_GT(overBridge, kMaps * 10);
    EXPECT_GT(unreachable, kMaps * 10);
}

TEST(PathRandom, Picture) {
    const char* name = std::getenv("PATH_PICTURE");
    if (!name) GTEST_SKIP();
    Paths paths = RiverLand(35).Load();
    constexpr uint32_t kSide = 1024;
    TestImage picture(kImgArgb8888, {kSide, kSide}, 1);
    for (uint32_t i = 0; i < kSide * kSide; ++i) {
        MapPoint point = {float(i % kSide) * 3 + 1, 3071 - float(i / kSide) * 3};
        const PathTrapezoid *ground = FindTrapezoid(*paths, point),
                            *deck = FindTrapezoid(*paths, {point.x, point.y, 1});
        picture.At(i % kSide, i / kSide) = deck     ? 0xFFC09050
                                           : ground ? 0xFF70A060 + ground->id * 7 % 11 * 0x070707
                                                    : 0xFF283040;
    }
    PathPoint from = {{150, 300}}, points[64];
    for (const PathPoint& to : std::span(points, PathFindPath(paths.get(), from, {{2900, 2900}}, 1e6, points))) {
        for (float t = 0; t < 1; t += 0.001f)
            picture.At(uint32_t(std::lerp(from.x, to.x, t) / 3.01f),
                       uint32_t((3072 - std::lerp(from.y, to.y, t)) / 3.01f)) = 0xFFFF2020;
        from = to;
    }
    Array<uint8_t> file;
    ASSERT_TRUE(ImgTgaWrite(picture, file));
    std::ofstream(name, std::ios::binary).write(reinterpret_cast<const char*>(file.Data()), file.Count());
}

}  // namespace
