// Walks through the cells of a grid that a line crosses, in order, and says where the line enters each.
//
//     GridWalker walker;
//     GridWalkerSetGrid(walker, rect, columns, rows);
//     for (bool isOn = GridWalkerBegin(walker, from, to); isOn; isOn = GridWalkerNext(walker))
//         Look(walker.column, walker.row);
//
// Rectangles are (x0, y0, x1, y1). Columns count from the west, rows from the north, where y is largest. At a corner,
// the walk first enters the next row, then the next column, in a step of length 0.
#pragma once

#include "Base/rtl/RtlMath.h"

struct GridWalker {
    uint32_t column = 0, row = 0;
    Vec2 point = {};  // where the line entered this cell, or began in it
    Vec2 direction = {};
    float remaining = 0;  // how far the line still goes, in multiples of `direction`

    Vec4 rect = {};
    uint32_t columns = 0, rows = 0;
    Vec2 cellSize = {};
    uint32_t minColumn = 0, minRow = 0, endColumn = 0, endRow = 0;  // the cells that the walk may enter
};

void GridWalkerSetGrid(GridWalker& walker, const Vec4& rect, uint32_t columns, uint32_t rows);

// These begin a walk, and return false if the line misses the grid. A line that begins outside starts where it enters
// the grid.
bool GridWalkerBegin(GridWalker& walker, Vec2 from, Vec2 to);
bool GridWalkerBeginRay(GridWalker& walker, Vec2 point, Vec2 direction, float length);
// Follows an endless ray, but only through the cells under `clip`. Later walks keep to these cells, too, until the grid
// is set again.
bool GridWalkerBeginClipped(GridWalker& walker, Vec2 point, Vec2 direction, const Vec4& clip);

bool GridWalkerNext(GridWalker& walker);  // false when the line ends in this cell or leaves the grid
Vec4 GridWalkerCellRect(const GridWalker& walker);
