// How finely a chunk is drawn: which of its boxes are split, and which triangles are split in the other boxes.
#pragma once

#include <bitset>

#include "Engine/Terrain/TrnTables.h"

// All boxes and triangles of one chunk, despite the name.
struct TrnChunkBox {
    bool IsSplit(uint32_t box) const { return box < kTrnSplittableBoxes && boxes[box]; }
    uint32_t LeafCount() const { return 1 + 3 * uint32_t(boxes.count()); }  // each split replaces one leaf by four
    // Returns `box` if its parent is split, or else the leaf that contains it.
    uint32_t FindEnclosingLeaf(uint32_t box) const {
        while (box > 0 && !boxes[TrnBoxParent(box)]) box = TrnBoxParent(box);
        return box;
    }
    // Visits the leaves in such an order that each touches the one before it. Then the device can reuse its cached
    // vertices.
    template <class Visit>
    void ForEachLeaf(Visit&& visit, uint32_t box = 0) const {
        if (!IsSplit(box)) return visit(box);
        for (uint32_t quarter : g_trnTables.boxes[box].childOrder) ForEachLeaf(visit, TrnBoxChild(box, quarter));
    }

    bool IsTriangleSplit(const TrnBox& leaf, uint32_t triangle) const {
        return triangle < leaf.SplittableTriangleCount() && triangles[leaf.firstBit + triangle];
    }
    bool HasTriangle(const TrnBox& leaf, uint32_t triangle) const {
        const bool isRoot = triangle < 2;
        return isRoot || IsTriangleSplit(leaf, TrnTriangleParent(triangle));
    }
    // Visits a leaf's triangles from the two roots down. `visit(corners, isSplit)` returns whether to visit the halves
    // of a split triangle, too.
    template <class Visit>
    void ForEachTriangle(const TrnBox& leaf, Visit&& visit, uint32_t first = 0) const {
        for (uint32_t triangle : {first, first + 1}) {
            std::array<TrnVertex, 3> corners = g_trnTables.triangles[triangle].corners;
            for (TrnVertex& corner : corners) corner = leaf.Place(corner);
            const bool isSplit = IsTriangleSplit(leaf, triangle);
            if (visit(corners, isSplit) && isSplit) ForEachTriangle(leaf, visit, TrnTriangleChild(triangle));
        }
    }

    std::bitset<kTrnSplittableBoxes> boxes;  // which are split
    std::bitset<4096> triangles;  // which are split: 4 bits for each cell of a leaf, from its TrnBox::firstBit on
};
