#include "Engine/Services/GridWalker.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float kNever = std::numeric_limits<float>::infinity();

// Clamps a number to the range from 0 to `limit`. NaN becomes 0.
uint32_t Limit(float cell, uint32_t limit) { return cell > 0 ? uint32_t(std::min(cell, float(limit))) : 0; }

// A walk that leaves the grid in the west or north wraps around to a huge column or row, which isn't allowed either.
bool IsOnAllowedCell(const GridWalker& walker) {
    return walker.column >= walker.minColumn && walker.column < walker.endColumn && walker.row >= walker.minRow &&
           walker.row < walker.endRow;
}

// Moves a walker from outside the grid to the point where its line first meets the grid's edge.
bool Enter(GridWalker& walker) {
    auto [west, south, east, north] = walker.rect;
    const struct {
        Vec2 start, along;
    } rim[] = {{{west, north}, {east - west, 0}},
               {{east, south}, {west - east, 0}},
               {{east, north}, {0, south - north}},
               {{west, south}, {0, north - south}}};
    float nearest = walker.remaining;
    bool isMet = false;
    for (const auto& edge : rim) {
        float onEdge, t;
        if (!MathIntersectLines2d(edge.start, edge.along, walker.point, walker.direction, onEdge, t)) continue;
        const bool isOnRim = onEdge >= 0 && onEdge <= 1;
        const bool isNearest = t >= 0 && t <= nearest && t < kNever;  // `nearest` can be infinite
        if (!isOnRim || !isNearest) continue;
        nearest = t;
        isMet = true;
    }
    if (!isMet) return false;
    walker.remaining -= nearest;
    walker.point += walker.direction * nearest;
    return true;
}

// Finds the cell in which the walk begins.
bool FindFirstCell(GridWalker& walker) {
    auto [west, south, east, north] = walker.rect;
    Vec2& point = walker.point;
    bool isInside = point.x >= west && point.y >= south && point.x < east && point.y < north;
    if (!isInside && !Enter(walker)) return false;
    point = {std::clamp(point.x, west, east), std::clamp(point.y, south, north)};
    walker.column = Limit((point.x - west) / walker.cellSize.x, walker.columns - 1);
    walker.row = Limit((north - point.y) / walker.cellSize.y, walker.rows - 1);
    return IsOnAllowedCell(walker);
}

// Returns the time until the walk reaches an edge. If rounding has already put the walk just beyond the edge, the
// result is 0.
float TimeTo(float edge, float at, float speed) {
    const bool isMoving = speed > 0 || speed < 0;  // false for NaN
    return isMoving ? std::max(0.0f, (edge - at) / speed) : kNever;
}

}  // namespace

void GridWalkerSetGrid(GridWalker& walker, const Vec4& rect, uint32_t columns, uint32_t rows) {
    walker.rect = rect;
    walker.columns = walker.endColumn = columns;
    walker.rows = walker.endRow = rows;
    walker.minColumn = walker.minRow = 0;
    walker.cellSize = {(rect.z - rect.x) / float(columns), (rect.w - rect.y) / float(rows)};
}

bool GridWalkerBegin(GridWalker& walker, Vec2 from, Vec2 to) {
    Vec2 way = to - from;
    return GridWalkerBeginRay(walker, from, MathVec2Normalize(way), Vec2Length(way));
}

bool GridWalkerBeginRay(GridWalker& walker, Vec2 point, Vec2 direction, float length) {
    walker.point = point;
    walker.direction = direction;
    walker.remaining = length;
    return FindFirstCell(walker);
}

bool GridWalkerBeginClipped(GridWalker& walker, Vec2 point, Vec2 direction, const Vec4& clip) {
    walker.minColumn = Limit(std::floor((clip.x - walker.rect.x) / walker.cellSize.x), walker.columns);
    walker.minRow = Limit(std::floor((walker.rect.w - clip.w) / walker.cellSize.y), walker.rows);
    walker.endColumn = Limit(std::ceil((clip.z - walker.rect.x) / walker.cellSize.x), walker.columns);
    walker.endRow = Limit(std::ceil((walker.rect.w - clip.y) / walker.cellSize.y), walker.rows);
    return GridWalkerBeginRay(walker, point, direction, kNever);
}

bool GridWalkerNext(GridWalker& walker) {
    Vec4 cell = GridWalkerCellRect(walker);
    Vec2 direction = walker.direction;
    Vec2 corner = {direction.x > 0 ? cell.z : cell.x, direction.y > 0 ? cell.w : cell.y};
    float toColumn = TimeTo(corner.x, walker.point.x, direction.x);
    float toRow = TimeTo(corner.y, walker.point.y, direction.y);
    float t = std::min(toRow, toColumn);
    if (t == kNever || !(t <= walker.remaining)) return false;  // `remaining` can be infinite or NaN

    walker.remaining -= t;
    walker.point += direction * t;
    if (toRow <= toColumn) {
        walker.point.y = corner.y;
        if (direction.y > 0)
            --walker.row;
        else
            ++walker.row;
    } else {
        walker.point.x = corner.x;
        if (direction.x > 0)
            ++walker.column;
        else
            --walker.column;
    }
    return IsOnAllowedCell(walker);
}

Vec4 GridWalkerCellRect(const GridWalker& walker) {
    float north = walker.rect.w - float(walker.row) * walker.cellSize.y;
    return {walker.rect.x + float(walker.column) * walker.cellSize.x, north - walker.cellSize.y,
            walker.rect.x + float(walker.column + 1) * walker.cellSize.x, north};
}
