// Finds the walkable part of the terrain by flood fill. Each cell has two triangles, and a ring of blocked cells
// surrounds the map.
#pragma once

#include "Engine/Path/PathSegment.h"
#include "Engine/Services/GridWalker.h"

namespace IPath {

struct OutlinePoint {
    Vec2 place;
    bool isProtected;  // near a seed or a portal
};
using Outline = std::vector<OutlinePoint>;  // closed: the last point repeats the first

class PathFloodGrid {
public:
    explicit PathFloodGrid(const PathSources& sources);

    bool Contains(Vec2 point) const;
    // Seeds and portals are walkable regardless of the terrain. Call these two for them before BlockBorder and Flood.
    void ForceWalkableAt(Vec2 point);
    void ForceWalkableAlong(Vec2 from, Vec2 to);
    bool CrossesForcedWalkable(Vec2 from, Vec2 to) const;
    void BlockBorder();  // before the first Flood, which mustn't run off the map

    void Flood(Vec2 seed);
    // Returns the outlines of all ground that was reached so far. The ground is on the right of its outline.
    std::vector<Outline> Trace() const;

private:
    // Each cell has two triangles: first its north-west half, then its south-east half.
    struct Triangle {
        float slope = 0;
        uint8_t flags = 0;
    };
    // In radians.
    struct SlopeLimits {
        float walk;   // steeper ground is only walkable from a neighbour that is nearly as steep
        float block;  // steeper ground isn't walkable
        float step;   // the slopes of those two neighbours must differ by less than this
    };

    Triangle Classify(const Vec3& a, const Vec3& b, const Vec3& c, bool isLowWalkable) const;
    Vec2 InCells(Vec2 point) const;
    size_t FirstTriangleOf(uint32_t column, uint32_t row) const { return 2 * (size_t(row) * m_columns + column); }
    void ForceWalkable(uint32_t column, uint32_t row);
    bool IsReached(size_t triangle) const;
    Outline TraceFrom(size_t triangle, uint32_t edgeType, std::vector<uint8_t>& traced) const;

    uint32_t m_columns, m_rows;
    Vec2 m_northWest;
    SlopeLimits m_limits;
    GridWalker m_walker;  // only holds the grid; each walk uses a copy
    std::vector<Triangle> m_triangles;
};

}  // namespace IPath
