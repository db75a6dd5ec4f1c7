// The texture of one kind of ground: 256 x 256 DXT3, four pictures of one cell each. Their alphas are the shapes in
// which it covers a lower ground: the southern half, the north-east corner, the western half, the south-east corner.
//
// At its first use the file is expanded: behind the texture with all its levels follows a chunk file with a small
// picture for each set of corners and the average colour, and a trailer that tells where that begins.
#pragma once

#include <string>

#include "Engine/Image/Image.h"

constexpr ImgSize kTrnTextureSize = {256, 256};
constexpr uint32_t kTrnCellLevels = 4;  // a cell's picture has 8 x 8 blocks, and in the last level one
constexpr uint32_t kTrnDxt3Bytes = 16;

// A cell's corners are bits: 1 north-west, 2 north-east, 4 south-west, 8 south-east. One or two pictures cover each
// set.
struct TrnQuadrant {
    uint8_t number;
    bool isTurned;  // by half a turn
};
std::span<const TrnQuadrant> TrnTexShapeOf(uint32_t corners);
constexpr uint8_t kTrnPlainShapes[] = {12, 2, 5, 8};  // the sets that are the four pictures as they stand

struct TrnTexFileEntry {
    const uint8_t* CellBlocks(uint32_t corners, uint32_t level) const {
        return cells.levels[level] + corners * (64 >> 2 * level) * kTrnDxt3Bytes;
    }

    ImgPicture full;
    ImgPicture cells;  // 16 pictures, the blocks of each together
    uint16_t averageColor;
};

TrnTexFileEntry TrnTexFileEntryCreate(const std::u16string& name);  // a file that doesn't load is logged, and white
TrnTexFileEntry TrnTexFileEntryCreateSolid();
bool TrnTexFileRead(ImgBytes expanded, TrnTexFileEntry& entry);

void TrnTexFillBlocks(const ImgView& picture, uint64_t alphas, uint64_t colors);  // of DXT3, in all levels
