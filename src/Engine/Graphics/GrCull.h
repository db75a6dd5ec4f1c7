// Which cells of a grid on the ground the current camera sees, from above: all that any height of them could show.
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

struct GrCellSpan {  // up to before `end`; both 0: nothing
    int32_t first, end;
    bool operator==(const GrCellSpan&) const = default;
};
struct GrCellRect {
    int32_t left, top, right, bottom;
};

// The rectangle around all of them. Each row from `firstRow` on receives the cells that the camera sees there.
GrCellRect GrCullFrustumToGrid(Vec2 cellSize, int32_t firstRow = 0, std::span<GrCellSpan> rows = {});
