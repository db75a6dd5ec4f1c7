#include "Engine/Path/PathObstacle.h"

#include <algorithm>
#include <limits>

#include "Base/rtl/Log.h"
#include "Engine/Services/GridWalker.h"

namespace {

constexpr float kCellSize = 1024;
// Cells also list the obstacles up to this far outside. So a moving disc up to this radius finds all that it can touch
// in the cells that its centre crosses.
constexpr float kMargin = 100;
constexpr size_t kMostInCell = 255, kMostInGrid = 65535;
constexpr float kNever = std::numeric_limits<float>::infinity();

bool IsFinite(Vec2 v) { return std::isfinite(v.x) && std::isfinite(v.y); }

float TimeOfContact(const Circle& obstacle, Vec2 start, Vec2 move, float radius) {
    Vec2 away = start - obstacle.center;
    float receding = Vec2Dot(away, move);  // below 0: the disc comes nearer
    if (!(receding < 0)) return kNever;
    float reach = radius + obstacle.radius;
    float gap = Vec2Dot(away, away) - reach * reach;
    if (gap < 0) return 0;
    float speedSquared = Vec2Dot(move, move);
    float discriminant = receding * receding - speedSquared * gap;
    if (!(discriminant > 0)) return kNever;
    float time = (-receding - std::sqrt(discriminant)) / speedSquared;
    return time >= 0 ? time : kNever;
}

}  // namespace

std::optional<PathObstacleGrid> PathObstacleBuild(const Vec4& mapRect, std::span<const Circle> obstacles) {
    auto [west, south, east, north] = mapRect;
    PathObstacleGrid grid = {MathCeilUInt((east - west) / kCellSize), MathCeilUInt((north - south) / kCellSize)};
    std::vector<std::vector<Circle>> lists(grid.columns * grid.rows);
    for (const Circle& obstacle : obstacles) {
        auto [center, radius] = obstacle;
        if (radius == 0) continue;
        if (radius < 0 || !std::isfinite(radius) || !IsFinite(center)) {
            LogPrintf(kLogProblem, "Path: bad obstacle at (%g, %g), radius %g", center.x, center.y, radius);
            return std::nullopt;
        }
        float left = std::max(center.x - radius - kMargin, west), right = std::min(center.x + radius + kMargin, east);
        float bottom = std::max(center.y - radius - kMargin, south), top = std::min(center.y + radius + kMargin, north);
        if (left >= right || bottom >= top) continue;
        uint32_t firstColumn = MathFloorUInt((left - west) / kCellSize);
        uint32_t endColumn = MathCeilUInt((right - west) / kCellSize);
        uint32_t endRow = MathCeilUInt((north - bottom) / kCellSize);
        for (uint32_t row = MathFloorUInt((north - top) / kCellSize); row < endRow; ++row)
            for (uint32_t column = firstColumn; column < endColumn; ++column)
                lists[row * grid.columns + column].push_back(obstacle);
    }

    size_t leftOut = 0;
    for (const std::vector<Circle>& list : lists) {
        size_t count = std::min({list.size(), kMostInCell, kMostInGrid - grid.circles.size()});
        grid.cells.push_back({uint8_t(count), uint16_t(grid.circles.size())});
        grid.circles.insert(grid.circles.end(), list.begin(), list.begin() + ptrdiff_t(count));
        leftOut += list.size() - count;
    }
    if (leftOut) LogPrintf(kLogProblem, "Path: no room for %u entries of the obstacle grid", uint32_t(leftOut));
    return grid;
}

void PathObstacleWrite(MsWriter& out, const PathObstacleGrid& grid) {
    out.U16(grid.columns).U16(grid.rows).U16(grid.circles.size()).PutEach(grid.cells).PutEach(grid.circles);
}

bool PathObstacleRead(MsReader& in, PathObstacleGrid& grid) {
    grid.columns = in.U16();
    grid.rows = in.U16();
    uint32_t circleCount = in.U16();
    grid.cells = in.Many<PathObstacleGrid::Cell>(grid.columns * grid.rows);
    for (PathObstacleGrid::Cell cell : grid.cells) in.Require(uint32_t(cell.first + cell.count) <= circleCount);
    while (grid.circles.size() < circleCount && in.Ok()) grid.circles.push_back({in.Point2(), in.F32()});
    return in.Ok();
}

bool PathObstacleContains(const PathObstacleGrid& grid, const Vec4& mapRect, Vec2 point) {
    if (!(point.x > mapRect.x && point.x < mapRect.z && point.y > mapRect.y && point.y < mapRect.w)) return false;
    uint32_t column = MathFloorUInt((point.x - mapRect.x) / kCellSize);
    uint32_t row = MathFloorUInt((mapRect.w - point.y) / kCellSize);
    if (column >= grid.columns || row >= grid.rows) return false;
    return std::ranges::any_of(grid.In(column, row), [&](const Circle& c) {
        Vec2 away = c.center - point;
        return c.radius * c.radius > Vec2Dot(away, away);
    });
}

float PathObstacleSweep(const PathObstacleGrid& grid, const Vec4& mapRect, Vec2 start, Vec2 move, float radius,
                        const Vec4& bounds, Circle& obstacle) {
    obstacle = {{kNever, kNever}, 0};
    if (move == Vec2{} || !IsFinite(start) || !IsFinite(move) || grid.cells.empty()) return kNever;
    GridWalker walker;
    // The last column and row can reach beyond the map.
    Vec4 covered = {mapRect.x, mapRect.w - float(grid.rows) * kCellSize, mapRect.x + float(grid.columns) * kCellSize,
                    mapRect.w};
    GridWalkerSetGrid(walker, covered, grid.columns, grid.rows);
    // The first cell with a contact ends the search, though the disc may touch an obstacle of a later cell before that.
    float earliest = kNever;
    for (bool isOn = GridWalkerBeginClipped(walker, start, move, bounds); isOn && earliest == kNever;
         isOn = GridWalkerNext(walker)) {
        for (const Circle& circle : grid.In(walker.column, walker.row)) {
            float time = TimeOfContact(circle, start, move, radius);
            if (time >= earliest) continue;
            earliest = time;
            obstacle = circle;
        }
    }
    return earliest;
}
