// Creating and destroying a path layer, and simple queries.
#include "Base/rtl/Log.h"
#include "Engine/Path/PathData.h"
#include "Engine/Services/MapParams.h"

using namespace IPath;

namespace {

// Marks the cells under a trapezoid as walkable, along lines that are one cell apart.
void PathCoverageGridClear(const PathTrapezoid& trapezoid, Vec2 northWest, PathBlockedGrid& grid) {
    const PathEdge &top = trapezoid.Top(), &bottom = trapezoid.Bottom();
    float height = top.y - bottom.y;
    if (height == 0) return;
    float leftStep = (bottom.left - top.left) / height * kTrnCellSize;
    float rightStep = (bottom.right - top.right) / height * kTrnCellSize;
    float left = top.left - northWest.x, right = top.right - northWest.x;
    float end = std::min(northWest.y - bottom.y, float(grid.rows) * kTrnCellSize);
    for (float down = northWest.y - top.y; down < end; down += kTrnCellSize, left += leftStep, right += rightStep) {
        if (down < 0) continue;
        // The count only depends on the width, so it can miss the last cell that the line touches.
        float first = std::floor(left / kTrnCellSize), count = std::floor((right - left) / kTrnCellSize) + 1;
        uint32_t row = std::min(uint32_t(down / kTrnCellSize), grid.rows - 1);  // rounding can give one too many
        uint8_t* cells = grid.cells.data() + row * grid.columns;
        for (float column = std::max(first, 0.0f); column < std::min(first + count, float(grid.columns)); ++column)
            cells[uint32_t(column)] = 0;
    }
}

PathPlane& PlaneOf(PathLayer* layer, uint32_t plane) {
    EdCheck(plane < layer->planes.size());
    return layer->planes[plane];
}

}  // namespace

PathLayer* PathCreate(const MapId& mapId) { return new PathLayer{mapId}; }

void PathDestroy(PathLayer* layer) {
    EdCheck(layer);
    delete layer;
}

bool PathIsCurrent(const PathLayer* layer) { return !layer->differsFromServer; }
void PathSetLogMissionId(PathLayer* layer, uint32_t missionId) { layer->missionId = missionId; }

bool PathCanLocate(PathLayer* layer, const MapPoint& point) { return PathLocate(*layer, point).trapezoid; }

bool PathIsPointOnPath(PathLayer* layer, const Vec4& mapRect, const MapPoint& point) {
    Located located = PathLocate(*layer, point);
    return located.trapezoid && located.place == point.Place() &&
           !PathObstacleContains(layer->obstacles, mapRect, point.Place());
}

float PathIntersectObstacles(const PathLayer* layer, const Vec4& mapRect, Vec2 start, Vec2 move, float radius,
                             const Vec4& bounds, Circle& obstacle) {
    return PathObstacleSweep(layer->obstacles, mapRect, start, move, radius, bounds, obstacle);
}

PathPropPlaneId PathGetProp(const PathLayer* layer, uint32_t plane) {
    if (plane < layer->planes.size()) return layer->planes[plane].prop;
    const MapId& id = layer->mapId;
    // In these messages, "map" means the plane.
    LogPrintfW(kLogNotice, u"PathGetProp: Map=%d (guid=%08x-%08x-%08x-%08x)", plane, id[0], id[1], id[2], id[3]);
    LogPrintfW(kLogNotice, u"PathGetProp: mission=%d map=%d", layer->missionId, plane);
    return {};
}

uint32_t PathFindPropPlane(const PathLayer* layer, uint32_t propIndex, uint32_t subPlane) {
    auto found = std::ranges::find(layer->planes, PathPropPlaneId{propIndex, subPlane}, &PathPlane::prop);
    return found == layer->planes.end() ? 0 : uint32_t(found - layer->planes.begin());
}

void PathDisablePlane(PathLayer* layer, uint32_t plane) { PlaneOf(layer, plane).isDisabled = true; }
void PathEnablePlane(PathLayer* layer, uint32_t plane) { PlaneOf(layer, plane).isDisabled = false; }

PathBlockedGrid PathGetCoverageGrid(const PathLayer* layer, const Vec4& mapRect) {
    PathBlockedGrid grid = {MathRoundUInt((mapRect.z - mapRect.x) / kTrnCellSize),
                            MathRoundUInt((mapRect.w - mapRect.y) / kTrnCellSize)};
    grid.cells.assign(grid.columns * grid.rows, 1);
    if (layer->planes.empty()) return grid;
    for (const PathTrapezoid& trapezoid : layer->planes[0].trapezoids)
        PathCoverageGridClear(trapezoid, {mapRect.x, mapRect.w}, grid);
    return grid;
}
