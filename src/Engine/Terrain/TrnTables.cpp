#include "Engine/Terrain/TrnTables.h"

#include <algorithm>
#include <vector>

#include "Base/rtl/RtlMath.h"

namespace {

constexpr uint32_t kSide = 32;
constexpr uint32_t kBitsPerCell = 4;  // in TrnChunkBox::triangles
constexpr uint16_t kNone = 0xFFFF;

uint32_t LevelOf(uint32_t triangle) { return MathLog2Floor(triangle + 2); }  // 1 for the two roots

bool IsOnBorder(TrnVertex a, TrnVertex b) {
    return (a.x == b.x && a.x % kSide == 0) || (a.y == b.y && a.y % kSide == 0);
}

void TrnTablesBuildTree(TrnTables& tables) {
    for (auto& row : tables.vertexGrid) std::ranges::fill(row, kNone);
    uint16_t count = 0;
    auto add = [&](TrnVertex vertex) {
        if (tables.VertexNumber(vertex) == kNone) {
            tables.vertexGrid[vertex.y][vertex.x] = count;
            tables.vertices[count] = vertex;
            ++count;
        }
        return vertex;
    };
    // These get the numbers 0 to 3.
    const TrnVertex southWest = add({0, kSide}), northWest = add({0, 0}), northEast = add({kSide, 0}),
                    southEast = add({kSide, kSide});
    tables.triangles[0].corners = {northWest, northEast, southWest};
    tables.triangles[1].corners = {southEast, southWest, northEast};

    // Finds the triangle across each hypotenuse: both have the same midpoint there. Opposite borders of the chunk count
    // as one.
    constexpr uint32_t kHalfCells = 2 * kSide;  // along each side, because midpoints may lie between two vertices
    std::vector<uint16_t> firstAt(kHalfCells * kHalfCells, kNone);
    for (uint16_t n = 0; n < kTrnTreeTriangles; ++n) {
        TrnTreeTriangle& triangle = tables.triangles[n];
        const auto [apex, left, right] = triangle.corners;
        triangle.isOnBorder = IsOnBorder(apex, left) || IsOnBorder(left, right) || IsOnBorder(right, apex);
        const uint32_t twiceX = left.x + right.x, twiceY = left.y + right.y;
        uint16_t& first = firstAt[twiceY % kHalfCells * kHalfCells + twiceX % kHalfCells];
        if (first == kNone) {
            first = n;
        } else {
            triangle.base = first;
            tables.triangles[first].base = n;
        }

        if (TrnTriangleChild(n) >= kTrnTreeTriangles) continue;
        const TrnVertex middle = add({uint8_t(twiceX / 2), uint8_t(twiceY / 2)});
        TrnTreeTriangle &firstHalf = tables.triangles[TrnTriangleChild(n)],
                        &secondHalf = tables.triangles[TrnTriangleChild(n) + 1];
        firstHalf.corners = {middle, apex, left};
        secondHalf.corners = {middle, right, apex};
        // TrnDecimate.cpp relies on this order when it looks for the half along a side.
        if (LevelOf(n) % 2 == 1) std::swap(firstHalf.corners, secondHalf.corners);
    }
}

// Returns the box with this side length that contains the cell. Beyond the border, the coordinates continue in the next
// chunk, even if they have wrapped below 0: only their low bits count.
uint16_t FindBox(uint32_t x, uint32_t y, uint32_t side) {
    uint32_t box = 0;
    for (uint32_t half = kSide / 2; half >= side; half /= 2) {
        const uint32_t column = x & half ? 1 : 0, row = y & half ? 1 : 0;
        box = TrnBoxChild(box, column + 2 * row);
    }
    return uint16_t(box);
}

void TrnTablesBuildBoxes(TrnTables& tables) {
    tables.boxes[0] = {.x = 0, .y = 0, .side = kSide};
    for (uint32_t q = 0; q < kTrnBoxes; ++q) {
        TrnBox& box = tables.boxes[q];
        const uint32_t x = box.x, y = box.y, side = box.side, half = side / 2;
        auto bitIf = [](bool isOnBorder, TrnSide toward) { return isOnBorder ? 1u << toward : 0; };
        box.borders = uint8_t(bitIf(x == 0, kTrnWest) | bitIf(x + side == kSide, kTrnEast) | bitIf(y == 0, kTrnNorth) |
                              bitIf(y + side == kSide, kTrnSouth));
        box.neighbours = {FindBox(x - side, y, side), FindBox(x + side, y, side), FindBox(x, y - side, side),
                          FindBox(x, y + side, side)};
        if (half == 0) continue;  // a single cell
        for (uint32_t k = 0; k < 4; ++k)
            tables.boxes[TrnBoxChild(q, k)] = {.x = uint8_t(x + k % 2 * half),
                                               .y = uint8_t(y + k / 2 * half),
                                               .side = uint8_t(half),
                                               .firstBit = uint16_t(box.firstBit + k * kBitsPerCell * half * half)};
    }

    for (uint16_t n = 0; n < kTrnTreeTriangles; ++n) {
        if (LevelOf(n) % 2 == 0) continue;  // on even levels, the hypotenuse isn't the diagonal of a box
        const auto [apex, left, right] = tables.triangles[n].corners;
        const uint32_t x = std::min(left.x, right.x), y = std::min(left.y, right.y);
        const uint32_t halvings = LevelOf(n) / 2;
        TrnBox& box = tables.boxes[FindBox(x, y, kSide >> halvings)];
        const bool isWestern = apex.x == x;
        box.roots[isWestern ? 0 : 1] = n;
    }
}

// The ways in which the Hilbert curve runs through a box. kLoop is a closed curve through the whole chunk.
enum Curve : uint8_t { kLoop, kA, kB, kC, kD };

void TrnTablesBuildLeafOrder(TrnTables& tables, uint32_t box, Curve curve) {
    constexpr struct {
        std::array<uint8_t, 4> quarters;
        Curve inside[4];
    } kCurves[] = {{{0, 1, 3, 2}, {kA, kA, kB, kB}},
                   {{2, 0, 1, 3}, {kC, kA, kA, kD}},
                   {{1, 3, 2, 0}, {kD, kB, kB, kC}},
                   {{2, 3, 1, 0}, {kA, kC, kC, kB}},
                   {{1, 0, 2, 3}, {kB, kD, kD, kA}}};
    if (box >= kTrnSplittableBoxes) return;
    const auto& [quarters, inside] = kCurves[curve];
    tables.boxes[box].childOrder = quarters;
    for (uint32_t i = 0; i < 4; ++i) TrnTablesBuildLeafOrder(tables, TrnBoxChild(box, quarters[i]), inside[i]);
}

}  // namespace

TrnTables::TrnTables() {
    TrnTablesBuildTree(*this);
    TrnTablesBuildBoxes(*this);
    TrnTablesBuildLeafOrder(*this, 0, kLoop);
}

const TrnTables g_trnTables;
