// The shape that all chunks share, whatever their heights: a square of 32 x 32 cells with x eastward and y southward.
//
// A quadtree of boxes divides it down to single cells: box q has the children 4q + 1 to 4q + 4, row by row. A binary
// tree of right triangles divides it down to half cells: triangle n has the halves 2n + 2 and 2n + 3. Every box uses
// the same tree of triangles, scaled down to its size. Vertices are numbered from coarse to fine, so coarse ground
// needs only the front of the vertex buffer.
#pragma once

#include <array>

#include "Base/rtl/Types.h"

enum TrnSide : uint8_t { kTrnWest, kTrnEast, kTrnNorth, kTrnSouth };  // in pairs of opposites
constexpr TrnSide kTrnSides[] = {kTrnWest, kTrnEast, kTrnNorth, kTrnSouth};
constexpr uint32_t kTrnAllSides = 0xF;  // a bit for each side
constexpr TrnSide TrnOpposite(TrnSide side) { return TrnSide(side ^ 1); }
constexpr bool TrnIsRowSide(TrnSide side) { return side == kTrnNorth || side == kTrnSouth; }  // runs along a row

constexpr uint32_t kTrnChunkSamples = 33;  // along each side
constexpr uint32_t kTrnVertices = kTrnChunkSamples * kTrnChunkSamples;
constexpr uint32_t kTrnTreeTriangles = 4094;   // 2 + 4 + 8 + ... + 2048
constexpr uint32_t kTrnBoxes = 1365;           // 1 + 4 + 16 + ... + 1024
constexpr uint32_t kTrnSplittableBoxes = 341;  // without the 1024 single cells, which come last

constexpr uint32_t TrnTriangleChild(uint32_t triangle) { return 2 * triangle + 2; }  // its first half
constexpr uint32_t TrnTriangleParent(uint32_t triangle) { return triangle / 2 - 1; }
constexpr uint32_t TrnBoxChild(uint32_t box, uint32_t quarter = 0) { return 4 * box + 1 + quarter; }
constexpr uint32_t TrnBoxParent(uint32_t box) { return (box - 1) / 4; }
constexpr uint32_t TrnBoxQuarter(uint32_t box) { return (box - 1) % 4; }  // which quarter of its parent it is

struct TrnVertex {
    uint8_t x, y;
};

struct TrnTreeTriangle {
    std::array<TrnVertex, 3> corners;  // the right angle, then the ends of the hypotenuse; clockwise on the map
    uint16_t base;    // the triangle across the hypotenuse; at the border, its number in the next chunk
    bool isOnBorder;  // one of its sides lies on the border of the box
};

struct TrnBox {
    uint8_t x, y, side;
    uint8_t borders;    // a bit for each side that lies on the chunk's border
    uint16_t firstBit;  // where its triangles begin in TrnChunkBox::triangles; its children use the same bits
    // By TrnSide: the boxes of the same size beside this one; at the border, their numbers in the next chunk.
    std::array<uint16_t, 4> neighbours;
    std::array<uint16_t, 2> roots;      // the two triangles of the tree that cover the box, the western one first
    std::array<uint8_t, 4> childOrder;  // the quarters (TrnBoxQuarter) in the order of a closed Hilbert curve

    bool IsOnChunkBorder(TrnSide toward) const { return borders >> toward & 1; }
    uint32_t SplittableTriangleCount() const { return 2u * side * side - 2; }
    // Scales a vertex of the tree of triangles into the box.
    TrnVertex Place(TrnVertex inTree) const {
        return {uint8_t(x + inTree.x * side / 32), uint8_t(y + inTree.y * side / 32)};
    }
};

struct TrnTables {
    TrnTables();
    uint16_t VertexNumber(TrnVertex vertex) const { return vertexGrid[vertex.y][vertex.x]; }

    std::array<TrnVertex, kTrnVertices> vertices;
    uint16_t vertexGrid[kTrnChunkSamples][kTrnChunkSamples];
    std::array<TrnTreeTriangle, kTrnTreeTriangles> triangles;
    std::array<TrnBox, kTrnBoxes> boxes;
};
extern const TrnTables g_trnTables;
