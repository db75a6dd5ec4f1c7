// Finds the cells of a grid on the ground that the current camera may see. Things on the ground can have any height.
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

struct GrCellSpan {  // `end` is excluded; both 0: no cells
    int32_t first, end;
    bool operator==(const GrCellSpan&) const = default;
};
struct GrCellRect {
    int32_t left, top, right, bottom;
};

// Returns the rectangle around all visible cells. `rows` receives the visible cells of each row, from `firstRow` on.
GrCellRect GrCullFrustumToGrid(Vec2 cellSize, int32_t firstRow = 0, std::span<GrCellSpan> rows = {});
