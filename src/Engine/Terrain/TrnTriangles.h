// The ground's triangles in world coordinates, for the queries: those of single cells, and those that a chunk is drawn
// with.
#pragma once

#include <cmath>

#include "Engine/Terrain/TrnChunk.h"

constexpr Vec2 TrnFlat(const Vec3& point) { return {point.x, point.y}; }
inline Vec4 TrnRectAround(const Circle& disc) {
    const auto [x, y] = disc.center;
    return {x - disc.radius, y - disc.radius, x + disc.radius, y + disc.radius};
}
inline bool TrnRectsOverlap(const Vec4& a, const Vec4& b) {
    return std::min(a.z, b.z) > std::max(a.x, b.x) && std::min(a.w, b.w) > std::max(a.y, b.y);
}
inline Vec3 TrnUpwardNormal(Vec2 slope) { return MathVec3Normalize({slope.x, slope.y, -1}); }

// A triangle of the ground. Its corners run clockwise on a map with north at the top.
struct TrnTriangle {
    Vec2 Start(uint32_t edge) const { return TrnFlat(corners[edge]); }
    Vec3 Edge(uint32_t edge) const { return corners[(edge + 1) % 3] - corners[edge]; }
    Vec2 Slope() const {  // how much z changes along x and y
        const Vec3 normal = Vec3Cross(Edge(0), Edge(1));
        return {-normal.x / normal.z, -normal.y / normal.z};
    }
    float AltitudeAt(Vec2 point) const { return corners[0].z + Vec2Dot(Slope(), point - Start(0)); }
    // Points on an edge are inside. With a `margin`, points just outside an edge are inside, too, up to a distance of
    // `margin` / (length of the edge).
    bool Contains(Vec2 point, float margin = 0) const {
        for (uint32_t edge = 0; edge < 3; ++edge)
            if (!(Vec2Cross(TrnFlat(Edge(edge)), point - Start(edge)) <= margin)) return false;  // also for a NaN
        return true;
    }

    std::array<Vec3, 3> corners;
};

inline std::array<TrnTriangle, 2> TrnCellTriangles(const TrnMap& map, uint32_t column, uint32_t row) {
    const Vec3 northEast = map.Point(column + 1, row), southWest = map.Point(column, row + 1);
    return {{{map.Point(column, row), northEast, southWest}, {map.Point(column + 1, row + 1), southWest, northEast}}};
}

// Visits the boxes and triangles that a chunk is drawn with, from coarse to fine. `enterBox(number, rect)` and
// `enterTriangle(triangle, isSplit)` return whether to look inside.
template <class EnterBox, class EnterTriangle>
void TrnWalkDrawn(const TrnMap& map, const TrnChunk& chunk, EnterBox&& enterBox, EnterTriangle&& enterTriangle,
                  uint32_t number = 0) {
    const TrnBox& box = g_trnTables.boxes[number];
    const uint32_t column = chunk.place.FirstColumn(), row = chunk.place.FirstRow();
    // The caller has already decided to look into the chunk itself, which is box 0.
    if (number > 0 && !enterBox(number, map.SquareRect(column + box.x, row + box.y, box.side))) return;
    if (chunk.Drawn().IsSplit(number)) {
        for (uint32_t quarter = 0; quarter < 4; ++quarter)
            TrnWalkDrawn(map, chunk, enterBox, enterTriangle, TrnBoxChild(number, quarter));
        return;
    }
    chunk.Drawn().ForEachTriangle(box, [&](const std::array<TrnVertex, 3>& corners, bool isSplit) {
        TrnTriangle triangle;
        for (uint32_t i = 0; i < 3; ++i) triangle.corners[i] = map.Point(column + corners[i].x, row + corners[i].y);
        return enterTriangle(triangle, isSplit);
    });
}

// Returns the smallest z on the triangle's edges: where an edge crosses the disc's rim, or on edges entirely within the
// disc. Infinite if no edge touches the disc.
float TrnEdgesSummit(const TrnTriangle& triangle, const Circle& disc);
inline bool TrnTouchesDisc(const TrnTriangle& triangle, const Circle& disc) {
    return TrnEdgesSummit(triangle, disc) < INFINITY || triangle.Contains(disc.center);
}
