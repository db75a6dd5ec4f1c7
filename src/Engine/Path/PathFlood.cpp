#include "Engine/Path/PathFlood.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <queue>

#include "Engine/Services/MapParams.h"

namespace IPath {
namespace {

enum TriangleFlags : uint8_t {
    kBlocked = 0x1,
    kSteep = 0x2,  // only walkable from a neighbour that is nearly as steep
    kReached = 0x4,
    kForcedWalkable = 0x10,  // under a seed or a portal: always walkable
    kProtected = 0x20,       // near a cell that is forced to be walkable
};
constexpr float kDeepest = 40;           // ground below this z is too deep under water; z points down
constexpr uint32_t kProtectedCells = 2;  // on each side of a cell that is forced to be walkable
constexpr uint32_t kFirstSteepVersion = 2;

// The way from one triangle to another: rows down, then triangles forward within the row.
struct Offset {
    int rows, triangles;
};
// The two triangles of a cell, and the edges around them. An outline follows the edges in the direction of the arrows,
// with the reached ground on its right.
//
//     +--kNorth->+      kRising runs up the diagonal, with triangle 1 on its right.
//     | 0      / |      kFalling runs down the diagonal, with triangle 0 on its right.
//   kWest    /  kEast
//     |    /   1 |      kWest runs up, and kEast runs down.
//     +<-kSouth--+
//
// startColumn and startRow select the corner of the cell where the edge begins. columns and rows lead from there to the
// edge's end.
struct EdgeType {
    int startColumn, startRow, columns, rows;
    Offset across;     // the triangle on the other side
    Offset around[6];  // the triangles around the end of the edge, from the edge's own triangle to the one across
    uint8_t next[5];   // next[i] is the next edge if around[i + 1] is the first of these triangles that isn't reached
};
enum : uint8_t { kNorth, kSouth, kWest, kEast, kRising, kFalling };
constexpr EdgeType kEdgeTypes[] = {
    // clang-format off
    /* kNorth */   {0, 0, 1, 0,  {-1, 1}, {{0, 0}, {0, 1}, {0, 2}, {-1, 3}, {-1, 2}, {-1, 1}},    {kFalling, kEast, kNorth, kRising, kWest}},
    /* kSouth */   {1, 1, -1, 0, {1, -1}, {{0, 0}, {0, -1}, {0, -2}, {1, -3}, {1, -2}, {1, -1}},  {kRising, kWest, kSouth, kFalling, kEast}},
    /* kWest */    {0, 1, 0, -1, {0, -1}, {{0, 0}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -2}, {0, -1}}, {kNorth, kRising, kWest, kSouth, kFalling}},
    /* kEast */    {1, 0, 0, 1,  {0, 1},  {{0, 0}, {1, -1}, {1, 0}, {1, 1}, {0, 2}, {0, 1}},      {kSouth, kFalling, kEast, kNorth, kRising}},
    /* kRising */  {0, 1, 1, -1, {0, -1}, {{0, 0}, {0, 1}, {-1, 2}, {-1, 1}, {-1, 0}, {0, -1}},   {kEast, kNorth, kRising, kWest, kSouth}},
    /* kFalling */ {1, 0, -1, 1, {0, 1},  {{0, 0}, {0, -1}, {1, -2}, {1, -1}, {1, 0}, {0, 1}},    {kWest, kSouth, kFalling, kEast, kNorth}},
    // clang-format on
};
// The edges of a cell's two triangles, in the order in which outlines are looked for.
constexpr uint8_t kEdgesOfHalf[2][3] = {{kFalling, kWest, kNorth}, {kEast, kRising, kSouth}};

size_t Moved(size_t triangle, Offset offset, uint32_t columns) {
    return size_t(ptrdiff_t(triangle) + ptrdiff_t(offset.rows) * 2 * columns + offset.triangles);
}

}  // namespace

PathFloodGrid::PathFloodGrid(const PathSources& sources)
    : m_columns(sources.heightColumns + 2),
      m_rows(sources.heightRows + 2),
      m_northWest{sources.params.rect.x - kTrnCellSize, sources.params.rect.w + kTrnCellSize},
      m_limits(sources.params.FormatVersion() < kFirstSteepVersion
                   ? SlopeLimits{0.5235988f, 0.6108652f, 0.2617994f}    // 30°, 35°, 15°
                   : SlopeLimits{0.6981317f, 0.7853982f, 0.1745329f}),  // 40°, 45°, 10°
      m_triangles(2 * size_t(m_rows) * m_columns) {
    uint32_t width = sources.heightColumns, height = sources.heightRows;
    EdCheck(width >= 2 && height >= 2 && sources.heights.size() == size_t(width) * height);
    GridWalkerSetGrid(m_walker,
                      {m_northWest.x, m_northWest.y - float(m_rows) * kTrnCellSize,
                       m_northWest.x + float(m_columns) * kTrnCellSize, m_northWest.y},
                      m_columns, m_rows);

    // There are no samples beyond the last column and row, so the cells there repeat their neighbours.
    bool isLowWalkable = sources.params.flags & kPathLowGroundIsWalkable;
    for (uint32_t row = 0; row < height; ++row) {
        for (uint32_t column = 0; column < width; ++column) {
            const float* z = &sources.heights[size_t(std::min(row, height - 2)) * width + std::min(column, width - 2)];
            Vec3 northWest = {0, 0, z[0]}, northEast = {kTrnCellSize, 0, z[1]};
            Vec3 southWest = {0, -kTrnCellSize, z[width]}, southEast = {kTrnCellSize, -kTrnCellSize, z[width + 1]};
            Triangle* cell = &m_triangles[FirstTriangleOf(column + 1, row + 1)];
            cell[0] = Classify(northWest, northEast, southWest, isLowWalkable);
            cell[1] = Classify(northEast, southEast, southWest, isLowWalkable);
        }
    }
}

PathFloodGrid::Triangle PathFloodGrid::Classify(const Vec3& a, const Vec3& b, const Vec3& c, bool isLowWalkable) const {
    float slope = std::acos(Vec3Normalize(Vec3Cross(a - b, c - b)).z);
    if (isLowWalkable && a.z >= 0) return {slope};  // only the first corner counts, as on the server
    if ((a.z > kDeepest && b.z > kDeepest && c.z > kDeepest) || slope > m_limits.block) return {slope, kBlocked};
    return {slope, uint8_t(slope > m_limits.walk ? kSteep : 0)};
}

Vec2 PathFloodGrid::InCells(Vec2 point) const {
    return {(point.x - m_northWest.x) / kTrnCellSize, (m_northWest.y - point.y) / kTrnCellSize};
}

bool PathFloodGrid::Contains(Vec2 point) const {
    Vec2 cells = InCells(point);
    return cells.x >= 0 && cells.y >= 0 && cells.x < float(m_columns) && cells.y < float(m_rows);
}

void PathFloodGrid::ForceWalkable(uint32_t column, uint32_t row) {
    uint32_t firstColumn = column - std::min(column, kProtectedCells);
    uint32_t endColumn = std::min(column + kProtectedCells + 1, m_columns);
    uint32_t firstRow = row - std::min(row, kProtectedCells);
    uint32_t endRow = std::min(row + kProtectedCells + 1, m_rows);
    for (uint32_t near = firstRow; near < endRow; ++near)
        for (size_t i = FirstTriangleOf(firstColumn, near); i < FirstTriangleOf(endColumn, near); ++i)
            m_triangles[i].flags |= kProtected;
    // The triangles of the cell itself are no longer blocked or steep.
    const size_t cell = FirstTriangleOf(column, row);
    for (size_t triangle : {cell, cell + 1}) m_triangles[triangle].flags = kForcedWalkable | kProtected;
}

void PathFloodGrid::ForceWalkableAt(Vec2 point) {
    ForceWalkable(uint32_t(InCells(point).x), uint32_t(InCells(point).y));
}

void PathFloodGrid::ForceWalkableAlong(Vec2 from, Vec2 to) {
    GridWalker walker = m_walker;
    for (bool isOn = GridWalkerBegin(walker, from, to); isOn; isOn = GridWalkerNext(walker))
        ForceWalkable(walker.column, walker.row);
}

bool PathFloodGrid::CrossesForcedWalkable(Vec2 from, Vec2 to) const {
    GridWalker walker = m_walker;
    for (bool isOn = GridWalkerBegin(walker, from, to); isOn; isOn = GridWalkerNext(walker))
        if (m_triangles[FirstTriangleOf(walker.column, walker.row)].flags & kForcedWalkable) return true;
    return false;
}

void PathFloodGrid::BlockBorder() {
    auto block = [&](uint32_t column, uint32_t row) {
        std::fill_n(&m_triangles[FirstTriangleOf(column, row)], 2, Triangle{std::numbers::pi_v<float> / 2, kBlocked});
    };
    for (uint32_t column = 0; column < m_columns; ++column) {
        block(column, 0);
        block(column, m_rows - 1);
    }
    for (uint32_t row = 0; row < m_rows; ++row) {
        block(0, row);
        block(m_columns - 1, row);
    }
}

bool PathFloodGrid::IsReached(size_t triangle) const { return m_triangles[triangle].flags & kReached; }

void PathFloodGrid::Flood(Vec2 seed) {
    Vec2 cells = InCells(seed), corner = {std::floor(cells.x), std::floor(cells.y)};
    size_t first = FirstTriangleOf(uint32_t(corner.x), uint32_t(corner.y));
    const bool isInSouthEast = (cells.x - corner.x) + (cells.y - corner.y) > 1;
    if (isInSouthEast) ++first;
    std::queue<size_t> toVisit;
    auto reach = [&](size_t triangle) {
        if (m_triangles[triangle].flags & (kBlocked | kReached)) return;
        m_triangles[triangle].flags |= kReached;
        toVisit.push(triangle);
    };
    reach(first);
    for (; !toVisit.empty(); toVisit.pop()) {
        size_t from = toVisit.front();
        for (uint8_t type : kEdgesOfHalf[from % 2]) {
            size_t to = Moved(from, kEdgeTypes[type].across, m_columns);
            const bool isSteep = m_triangles[to].flags & kSteep;
            const float step = std::abs(m_triangles[from].slope - m_triangles[to].slope);
            if (!isSteep || step < m_limits.step) reach(to);
        }
    }
}

std::vector<Outline> PathFloodGrid::Trace() const {
    std::vector<Outline> outlines;
    std::vector<uint8_t> traced(m_triangles.size());  // a bit for each type of edge
    for (size_t triangle = 0; triangle < m_triangles.size(); ++triangle) {
        if (!IsReached(triangle)) continue;
        for (uint8_t type : kEdgesOfHalf[triangle % 2]) {
            const bool isTraced = traced[triangle] >> type & 1;
            const bool isOnOutline = !IsReached(Moved(triangle, kEdgeTypes[type].across, m_columns));
            if (isOnOutline && !isTraced) outlines.push_back(TraceFrom(triangle, type, traced));
        }
    }
    return outlines;
}

Outline PathFloodGrid::TraceFrom(size_t triangle, uint32_t edgeType, std::vector<uint8_t>& traced) const {
    int column = int(triangle / 2 % m_columns) + kEdgeTypes[edgeType].startColumn;
    int row = int(triangle / 2 / m_columns) + kEdgeTypes[edgeType].startRow;
    Outline outline;
    auto append = [&] {
        outline.push_back({{m_northWest.x + kTrnCellSize * float(column), m_northWest.y - kTrnCellSize * float(row)},
                           bool(m_triangles[triangle].flags & kProtected)});
    };
    append();
    while (!(traced[triangle] >> edgeType & 1)) {
        const EdgeType& edge = kEdgeTypes[edgeType];
        traced[triangle] |= uint8_t(1 << edgeType);
        column += edge.columns;
        row += edge.rows;
        append();
        // The triangle across the edge isn't reached, so this loop always ends.
        size_t turn = 0;
        while (IsReached(Moved(triangle, edge.around[turn + 1], m_columns))) ++turn;
        triangle = Moved(triangle, edge.around[turn], m_columns);
        edgeType = edge.next[turn];
    }
    return outline;
}

}  // namespace IPath
