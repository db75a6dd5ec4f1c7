#include "View/Marks/AvTrail.h"

#include <algorithm>

namespace {

constexpr uint16_t kHasPoint = 0x8000;
constexpr uint32_t kCellDivisionBits = 6, kCellDivisions = 63;  // also the mask for these bits

TrailGrid s_trail;

}  // namespace

std::optional<Vec2> TrailGrid::PointAt(uint32_t column, uint32_t row) const {
    const uint32_t code = cells[row * columns + column];
    if (!code) return {};
    return Vec2{(float(code & kCellDivisions) / kCellDivisions + float(column)) * kCellSize + rect.x,
                (float(code >> kCellDivisionBits & kCellDivisions) / kCellDivisions + float(row)) * kCellSize + rect.y};
}

void AvTrailReset(const Vec4& mapRect) {
    s_trail.rect = mapRect;
    s_trail.columns = uint32_t((mapRect.z - mapRect.x) / TrailGrid::kCellSize) + 1;
    s_trail.rows = uint32_t((mapRect.w - mapRect.y) / TrailGrid::kCellSize) + 1;
    s_trail.cells.assign(s_trail.columns * s_trail.rows, 0);
}

void AvTrailFree() { s_trail = {}; }

void AvTrailAddPoint(Vec2 point) {
    const Vec4& rect = s_trail.rect;
    if (!(point.x >= rect.x && point.y >= rect.y && point.x < rect.z && point.y < rect.w)) return;
    const float x = (point.x - rect.x) / TrailGrid::kCellSize, y = (point.y - rect.y) / TrailGrid::kCellSize;
    const uint32_t column = uint32_t(x), row = uint32_t(y);
    if (column >= s_trail.columns || row >= s_trail.rows || s_trail.PointAt(column, row)) return;

    for (uint32_t r = std::max(row, 1u) - 1; r < std::min(row + 2, s_trail.rows); ++r) {
        for (uint32_t c = std::max(column, 1u) - 1; c < std::min(column + 2, s_trail.columns); ++c) {
            const std::optional<Vec2> other = s_trail.PointAt(c, r);
            if (!other) continue;
            const Vec2 offset = *other - point;
            if (Vec2Dot(offset, offset) < TrailGrid::kCellSize * TrailGrid::kCellSize) return;
        }
    }
    s_trail.cells[row * s_trail.columns + column] =
        uint16_t(kHasPoint | uint32_t((y - float(row)) * kCellDivisions) << kCellDivisionBits |
                 uint32_t((x - float(column)) * kCellDivisions));
}

const TrailGrid& AvGetTrailGrid() { return s_trail; }
