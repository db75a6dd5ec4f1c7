// The round obstacles of a map, in a coarse grid. Each obstacle is listed in all cells that it touches or comes near.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "Engine/Services/MsChunk.h"

struct PathObstacleGrid {
    struct [[gnu::packed]] Cell {
        uint8_t count;
        uint16_t first;
    };
    std::span<const Circle> In(uint32_t column, uint32_t row) const {
        Cell cell = cells[row * columns + column];
        return std::span(circles).subspan(cell.first, cell.count);
    }

    uint32_t columns = 0, rows = 0;
    std::vector<Cell> cells;  // row by row from the north
    std::vector<Circle> circles;
};

std::optional<PathObstacleGrid> PathObstacleBuild(const Vec4& mapRect, std::span<const Circle> obstacles);
void PathObstacleWrite(MsWriter& out, const PathObstacleGrid& grid);
bool PathObstacleRead(MsReader& in, PathObstacleGrid& grid);

bool PathObstacleContains(const PathObstacleGrid& grid, const Vec4& mapRect, Vec2 point);
// Does the work of PathIntersectObstacles.
float PathObstacleSweep(const PathObstacleGrid& grid, const Vec4& mapRect, Vec2 start, Vec2 move, float radius,
                        const Vec4& bounds, Circle& obstacle);
