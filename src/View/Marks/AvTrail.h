// Where the player has been in this map, for the dotted line on its picture: a point in a cell of a coarse grid at
// most, and no two closer than a cell is wide.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/RtlMath.h"

struct TrailGrid {
    static constexpr float kCellSize = 1152;

    std::optional<Vec2> PointAt(uint32_t column, uint32_t row) const;

    Vec4 rect = {};
    uint32_t columns = 0, rows = 0;
    std::vector<uint16_t> cells;  // row by row. 0, or 0x8000 and the place in 63rds: x, then y, in 6 bits each
};

void AvTrailReset(const Vec4& mapRect);
void AvTrailFree();
void AvTrailAddPoint(Vec2 point);
const TrailGrid& AvGetTrailGrid();
