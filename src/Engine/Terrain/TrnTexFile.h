// The texture of one kind of ground: 256 x 256 DXT3, four pictures of one cell each. Their alphas are the shapes in
// which this ground covers a lower one: the southern half, the north-east corner, the western half, the south-east
// corner. The file is expanded when it is first used. It then holds the texture with all levels, a chunk file with the
// average colour and a small picture for each set of corners, and a trailer that says where the chunk file begins.
#pragma once

#include <string>

#include "Engine/Image/Image.h"

constexpr ImgSize kTrnTextureSize = {256, 256};
constexpr uint32_t kTrnCellLevels = 4;  // a cell's picture has 8 x 8 blocks in the first level, and one in the last
constexpr uint32_t kTrnDxt3Bytes = 16;

// A cell's corners are bits: 1 north-west, 2 north-east, 4 south-west, 8 south-east. One or two pictures cover each
// set.
struct TrnQuadrant {
    uint8_t number;
    bool isTurned;  // by 180°
};
std::span<const TrnQuadrant> TrnTexShapeOf(uint32_t corners);
constexpr uint8_t kTrnPlainShapes[] = {12, 2, 5, 8};  // the set of corners that each picture covers if it isn't turned

struct TrnTexFileEntry {
    const uint8_t* CellBlocks(uint32_t corners, uint32_t level) const {
        return cells.levels[level] + corners * (64 >> 2 * level) * kTrnDxt3Bytes;
    }

    ImgPicture full;
    ImgPicture cells;  // 16 pictures, one for each set of corners; the blocks of each are stored together
    uint16_t averageColor;
};

TrnTexFileEntry TrnTexFileEntryCreate(const std::u16string& name);  // white if the file doesn't load, which is logged
TrnTexFileEntry TrnTexFileEntryCreateSolid();
bool TrnTexFileRead(ImgBytes expanded, TrnTexFileEntry& entry);

// Fills all levels with this DXT3 block.
void TrnTexFillBlocks(const ImgView& picture, uint64_t alphas, uint64_t colors);
