// Compares our routes between random places in the hills with those of Detour, on a mesh that Recast makes of the same
// terrain.
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

#include "bench/Compare.h"
#include "test/Engine/Path/TestLand.h"

namespace {

constexpr int kMostPoints = 256;

// Finds routes with Detour, whose y axis points up, and whose z axis is our y axis.
class Rival {
public:
    explicit Rival(const TestLand& land) {
        // `kSlope` is in degrees, between our limits for steep and for blocked ground.
        constexpr float kCell = 24, kLayer = 4, kSlope = 32.5f;
        constexpr int kHeadroom = 10, kClimb = 6;
        std::vector<float> vertices;
        std::vector<int> triangles;
        auto side = int(land.samples);
        for (int i = 0; i < side * side; ++i) {
            vertices.insert(vertices.end(),
                            {float(i % side) * 96, -land.heights[size_t(i)], float(side - i / side) * 96});
            if (i % side < side - 1 && i / side < side - 1)
                triangles.insert(triangles.end(), {i, i + 1, i + side, i + 1, i + side + 1, i + side});
        }
        int triangleCount = int(triangles.size() / 3), width, depth;
        float low[3], high[3];
        rcCalcBounds(vertices.data(), side * side, low, high);
        high[1] += 100;
        rcCalcGridSize(low, high, kCell, &width, &depth);

        rcContext context(false);
        rcHeightfield field;
        rcCompactHeightfield compact;
        rcContourSet contours;
        rcPolyMesh polygons;
        std::vector<uint8_t> areas(triangles.size() / 3);
        rcCreateHeightfield(&context, field, width, depth, low, high, kCell, kLayer);
        rcMarkWalkableTriangles(&context, kSlope, vertices.data(), side * side, triangles.data(), triangleCount,
                                areas.data());
        rcRasterizeTriangles(&context, vertices.data(), side * side, triangles.data(), areas.data(), triangleCount,
                             field, kClimb);
        rcBuildCompactHeightfield(&context, kHeadroom, kClimb, field, compact);
        rcBuildDistanceField(&context, compact);
        rcBuildRegions(&context, compact, 0, 64, 400);
        rcBuildContours(&context, compact, 2.5f, 0, contours);
        rcBuildPolyMesh(&context, contours, DT_VERTS_PER_POLYGON, polygons);
        std::fill_n(polygons.flags, polygons.npolys, 1);

        dtNavMeshCreateParams params = {polygons.verts, polygons.nverts, polygons.polys, polygons.flags,
                                        polygons.areas, polygons.npolys, polygons.nvp};
        rcVcopy(params.bmin, polygons.bmin);
        rcVcopy(params.bmax, polygons.bmax);
        params.cs = kCell;
        params.ch = kLayer;
        params.buildBvTree = true;
        uint8_t* data;
        int size;
        EdCheck(dtCreateNavMeshData(&params, &data, &size));
        m_mesh.init(data, size, DT_TILE_FREE_DATA);
        m_query.init(&m_mesh, 2048);
    }

    // Returns the length of the route, or 0 if it doesn't reach the goal.
    float Route(Vec2 from, Vec2 to) {
        const float start[] = {from.x, 0, from.y}, goal[] = {to.x, 0, to.y}, reach[] = {1, 600, 1};
        dtPolyRef first = 0, last = 0, corridor[kMostPoints];
        float points[3 * kMostPoints], unused[3], length = 0;
        int count = 0;
        m_query.findNearestPoly(start, reach, &m_filter, &first, unused);
        m_query.findNearestPoly(goal, reach, &m_filter, &last, unused);
        m_query.findPath(first, last, start, goal, &m_filter, corridor, &count, kMostPoints);
        if (!count || corridor[count - 1] != last) return 0;
        m_query.findStraightPath(start, goal, corridor, count, points, nullptr, nullptr, &count, kMostPoints);
        for (float* p = points + 3; p < points + 3 * count; p += 3) length += std::hypot(p[0] - p[-3], p[2] - p[-1]);
        return length;
    }

private:
    dtNavMesh m_mesh;
    dtNavMeshQuery m_query;
    dtQueryFilter m_filter;
};

float Route(PathLayer* paths, Vec2 from, Vec2 to) {
    static PathPoint points[kMostPoints];
    float length = 0;
    for (const PathPoint& point :
         std::span(points, PathFindPath(paths, {{from.x, from.y}}, {{to.x, to.y}}, 1e6, points))) {
        length += std::hypot(point.x - from.x, point.y - from.y);
        from = point.Place();
    }
    return length;
}

void Routes(benchmark::State& state) {
    TestLand land = HillyLand(uint32_t(state.range(0)), 64);
    Paths paths = land.Load();
    Rival rival(land);
    Dice dice;
    auto anyPlace = [&] {
        for (;;) {
            Vec2 place = {dice(0, 6144), dice(0, 6144)};
            if (PathIsPointOnPath(paths.get(), land.params.rect, {place.x, place.y})) return place;
        }
    };
    std::vector<std::pair<Vec2, Vec2>> pairs;
    double ratios = 0;
    while (pairs.size() < 1000) {
        Vec2 from = anyPlace(), to = anyPlace();
        float theirs = rival.Route(from, to);
        if (theirs == 0) continue;
        ratios += Route(paths.get(), from, to) / theirs;
        pairs.push_back({from, to});
    }
    Compare(
        state,
        [&] {
            for (auto [from, to] : pairs) benchmark::DoNotOptimize(Route(paths.get(), from, to));
        },
        [&] {
            for (auto [from, to] : pairs) benchmark::DoNotOptimize(rival.Route(from, to));
        });
    state.counters["length"] = ratios / double(pairs.size());
    state.counters["trapezoids"] = double(paths->planes[0].trapezoids.size());
}
BENCHMARK(Routes)->Arg(1)->Arg(2)->Arg(3);

}  // namespace
