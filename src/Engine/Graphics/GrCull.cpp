#include "Engine/Graphics/GrCull.h"

#include <algorithm>
#include <limits>

#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr GrCellSpan kUntouched = {std::numeric_limits<int32_t>::max(), std::numeric_limits<int32_t>::min()};

}  // namespace

// Seen from above, the frustum is the convex hull of the eye and the four far corners. In each row of cells, it reaches
// as far as the lines between these points.
GrCellRect GrCullFrustumToGrid(Vec2 cellSize, int32_t firstRow, std::span<GrCellSpan> rows) {
    EdCheck(cellSize.x > 0 && cellSize.y > 0);
    const GrRef<GrViewSnapshot> view = GrTransGetViewSnapshot();
    // In cells. A cinematic's script can send the camera farther away than MathFloorInt can count.
    auto toCells = [](float place, float size) {
        constexpr float kFarthest = 1e6f;
        return std::clamp(place / size, -kFarthest, kFarthest);
    };
    Vec2 points[5];
    for (int i = 0; i < 5; ++i)
        points[i] = {toCells(view->points[i].x, cellSize.x), toCells(view->points[i].y, cellSize.y)};
    Vec2 low = points[0], high = points[0];
    for (Vec2 point : points) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    }
    const GrCellRect rect = {MathFloorInt(low.x), MathFloorInt(low.y), MathCeilInt(high.x), MathCeilInt(high.y)};

    std::ranges::fill(rows, kUntouched);
    const int32_t top = std::max(rect.top, firstRow);
    const int32_t bottom = std::min(rect.bottom, firstRow + int32_t(rows.size()));
    for (int i = 0; i < 5; ++i)
        for (int k = 0; k < i; ++k) {
            const auto [from, to] = std::minmax(points[i], points[k], [](Vec2 a, Vec2 b) { return a.y < b.y; });
            const float slope = to.y > from.y ? (to.x - from.x) / (to.y - from.y) : 0;
            for (int32_t y = std::max(top, MathFloorInt(from.y)); y < bottom && float(y) <= to.y; ++y) {
                // Where the line enters and leaves the row, or begins and ends in it.
                float enter = float(y) > from.y ? from.x + (float(y) - from.y) * slope : from.x;
                float leave = float(y + 1) < to.y ? from.x + (float(y + 1) - from.y) * slope : to.x;
                if (enter > leave) std::swap(enter, leave);
                GrCellSpan& row = rows[size_t(y - firstRow)];
                row = {std::min(row.first, MathFloorInt(enter)), std::max(row.end, MathCeilInt(leave))};
            }
        }
    std::ranges::replace(rows, kUntouched, GrCellSpan{0, 0});
    return rect;
}
