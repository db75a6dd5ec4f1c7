// Where the player has been on this map, for the dotted line that is drawn on it. A coarse grid keeps at most one point
// per cell, and no two points are closer than a cell's width.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/RtlMath.h"

struct TrailGrid {
    static constexpr float kCellSize = 1152;

    std::optional<Vec2> PointAt(uint32_t column, uint32_t row) const;

    Vec4 rect = {};
    uint32_t columns = 0, rows = 0;
    // Row by row. 0: no point. Otherwise 0x8000 and the point's place in the cell, in 63rds of the cell's width: x in
    // the lowest 6 bits, y in the next 6.
    std::vector<uint16_t> cells;
};

void AvTrailReset(const Vec4& mapRect);
void AvTrailFree();
void AvTrailAddPoint(Vec2 point);
const TrailGrid& AvGetTrailGrid();
