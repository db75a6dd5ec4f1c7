// The triangles under a decal.

#include "Engine/Terrain/TrnTerrain.h"
#include "Engine/Terrain/TrnTriangles.h"

namespace {

constexpr size_t kMostPoints = 0x3FFF;  // a multiple of 3; a larger decal loses its southern part

// Collects the drawn triangles for which `touches(triangle)` returns true. Only triangles near `bounds` are tested. The
// result is valid until the next call: its memory is reused, because moving decals call this in every frame.
template <class Touches>
std::span<const Vec3> CollectTriangles(TrnTerrain& terrain, const Vec4& bounds, Touches touches) {
    static std::vector<Vec3> s_points;
    s_points.clear();
    GridRect cells;
    if (!TrnMapCellsUnder(terrain.map, bounds, cells)) return s_points;
    auto enterBox = [&](uint32_t, const Vec4& rect) { return TrnRectsOverlap(rect, bounds); };
    auto enterTriangle = [&](const TrnTriangle& triangle, bool isSplit) {
        if (s_points.size() == kMostPoints || !touches(triangle)) return false;
        if (!isSplit) s_points.insert(s_points.end(), triangle.corners.begin(), triangle.corners.end());
        return true;
    };
    TrnChunksOf(cells).ForEach([&](uint32_t column, uint32_t row) {
        if (const TrnChunk* chunk = TrnUpdateFlushChunk(terrain, {column, row}))
            TrnWalkDrawn(terrain.map, *chunk, enterBox, enterTriangle);
    });
    return s_points;
}

// If no edges cross, one corner is enough to find out whether either shape lies inside the other.
bool TouchesArea(const TrnTriangle& triangle, const TrnArea& area) {
    bool holdsCorner = true;
    for (size_t i = 0; i < area.size(); ++i) {
        const Vec2 side = area[(i + 1) % area.size()] - area[i];
        for (uint32_t edge = 0; edge < 3; ++edge)
            if (MathSegmentsIntersect2d(area[i], side, triangle.Start(edge), TrnFlat(triangle.Edge(edge)))) return true;
        holdsCorner &= Vec2Cross(side, triangle.Start(0) - area[i]) < 0;
    }
    return holdsCorner || triangle.Contains(area[0]);
}

}  // namespace

bool TrnBuildDiscGeoset(TrnTerrain& terrain, const Circle& disc, GrKeptTriangles& kept) {
    return GrKeptTrianglesUpdate(kept, CollectTriangles(terrain, TrnRectAround(disc), [&](const TrnTriangle& triangle) {
                                     return TrnTouchesDisc(triangle, disc);
                                 }));
}

bool TrnBuildAreaGeoset(TrnTerrain& terrain, const TrnArea& area, GrKeptTriangles& kept) {
    const auto [west, east] = std::ranges::minmax(area, {}, &Vec2::x);
    const auto [south, north] = std::ranges::minmax(area, {}, &Vec2::y);
    return GrKeptTrianglesUpdate(
        kept, CollectTriangles(terrain, {west.x, south.y, east.x, north.y},
                               [&](const TrnTriangle& triangle) { return TouchesArea(triangle, area); }));
}
