// The shape that all chunks share, whatever their heights: a square of 32 x 32 cells with x eastward and y southward.
//
// Boxes quarter it down to single cells: box q has the children 4q + 1 to 4q + 4, row by row. Right triangles halve it
// down to half cells: node n has the children 2n + 2 and 2n + 3. Every box uses that same tree of triangles, shrunk to
// its size. Vertices are numbered coarsest first, so coarse ground needs only the front of its buffer.
#pragma once

#include <array>

#include "Base/rtl/Types.h"

enum TrnSide : uint8_t { kTrnWest, kTrnEast, kTrnNorth, kTrnSouth };
constexpr TrnSide kTrnSides[] = {kTrnWest, kTrnEast, kTrnNorth, kTrnSouth};
constexpr uint32_t kTrnAllSides = 0xF;  // a bit for each
constexpr TrnSide TrnOpposite(TrnSide side) { return TrnSide(side ^ 1); }
constexpr bool TrnIsRowSide(TrnSide side) { return side >= kTrnNorth; }

constexpr uint32_t kTrnChunkSamples = 33;  // each way
constexpr uint32_t kTrnVertices = kTrnChunkSamples * kTrnChunkSamples;
constexpr uint32_t kTrnNodes = 4094;
constexpr uint32_t kTrnBoxes = 1365, kTrnSplittableBoxes = 341;

constexpr uint32_t TrnNodeChild(uint32_t node) { return 2 * node + 2; }  // the first one
constexpr uint32_t TrnNodeParent(uint32_t node) { return node / 2 - 1; }
constexpr uint32_t TrnBoxChild(uint32_t box, uint32_t position = 0) { return 4 * box + 1 + position; }
constexpr uint32_t TrnBoxParent(uint32_t box) { return (box - 1) / 4; }
constexpr uint32_t TrnBoxPosition(uint32_t box) { return (box - 1) % 4; }

struct TrnVertex {
    uint8_t x, y;
};

struct TrnNode {
    std::array<TrnVertex, 3> corners;  // the right angle, then the hypotenuse; all nodes turn the same way
    uint16_t base;                     // across the hypotenuse; at the border, as the next chunk numbers it
    bool isOnBorder;                   // with a whole side
};

struct TrnBox {
    uint8_t x, y, side;
    uint8_t borders;                     // the sides that lie on the chunk's border
    uint16_t firstBit;                   // of its triangles; its children use the same bits again
    std::array<uint16_t, 4> neighbours;  // of its size; at the border, as the next chunk numbers it
    std::array<uint16_t, 2> roots;       // the nodes of the whole chunk that make it up, the western one first
    std::array<uint8_t, 4> curve;        // the positions of its children along a closed Hilbert curve

    bool IsOnBorder(TrnSide toward) const { return borders >> toward & 1; }
    uint32_t SplittableNodes() const { return 2u * side * side - 2; }
    TrnVertex Place(TrnVertex inTree) const {
        return {uint8_t(x + inTree.x * side / 32), uint8_t(y + inTree.y * side / 32)};
    }
};

struct TrnTables {
    TrnTables();
    uint16_t VertexNumber(TrnVertex vertex) const { return vertexGrid[vertex.y][vertex.x]; }

    std::array<TrnVertex, kTrnVertices> vertices;
    uint16_t vertexGrid[kTrnChunkSamples][kTrnChunkSamples];
    std::array<TrnNode, kTrnNodes> nodes;
    std::array<TrnBox, kTrnBoxes> boxes;
};
extern const TrnTables g_trnTables;
