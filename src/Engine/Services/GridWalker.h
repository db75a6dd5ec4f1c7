// Finds the cells of a grid that a line crosses, one after the other, and the point where the line enters each cell.
//
//     GridWalker walker;
//     GridWalkerSetGrid(walker, rect, columns, rows);
//     for (bool isOn = GridWalkerBegin(walker, from, to); isOn; isOn = GridWalkerNext(walker))
//         Look(walker.column, walker.row);
//
// Rectangles are (x0, y0, x1, y1). Columns count from the west, rows from the north, where y is largest. Where the line
// passes through a corner, the walk first enters the next row, then the next column, in a step of length 0.
#pragma once

#include "Base/rtl/RtlMath.h"

struct GridWalker {
    uint32_t column = 0, row = 0;
    Vec2 point = {};  // the point where the line entered this cell, or began
    Vec2 direction = {};
    float remaining = 0;  // the length of the rest of the line, in multiples of `direction`

    Vec4 rect = {};
    uint32_t columns = 0, rows = 0;
    Vec2 cellSize = {};
    uint32_t firstColumn = 0, firstRow = 0, endColumn = 0, endRow = 0;  // the walk stays within these cells
};

void GridWalkerSetGrid(GridWalker& walker, const Vec4& rect, uint32_t columns, uint32_t rows);

// Each of these functions begins a walk, and returns false if the line doesn't meet the grid. A line that begins
// outside the grid starts where it enters the grid.
bool GridWalkerBegin(GridWalker& walker, Vec2 from, Vec2 to);
bool GridWalkerBeginRay(GridWalker& walker, Vec2 point, Vec2 direction, float length);
// Follows an endless ray as long as it stays within the cells under `clip`. Later walks stay within these cells, too,
// until the grid is set again.
bool GridWalkerBeginClipped(GridWalker& walker, Vec2 point, Vec2 direction, const Vec4& clip);

bool GridWalkerNext(GridWalker& walker);  // returns false if the line ends in this cell or leaves the grid
Vec4 GridWalkerCellRect(const GridWalker& walker);
