// The heights of a delivered terrain. Each tile of 32 x 32 is 64 blocks of 4 x 4. A Haar transform turns a block into
// its mean and 15 differences between halves. The differences are in a Huffman code, whose table is part of the tile:
//
//     smallest mean (16 bits), width of the means - 1 (4)
//     smallest escaped difference (16), width of the escaped differences - 1 (4)
//     width of the counts - 1 (8), the number of codes of each length from 1 to 18 bits, their symbols (10 each)
//     the blocks, row by row; padding to a whole byte
#pragma once

#include <array>

#include "Base/rtl/ByteCursor.h"

constexpr uint32_t kTrnLongestCode = 18, kTrnSymbolBits = 10;
constexpr uint32_t kTrnSymbolZero = 512;     // a symbol is a difference plus this
constexpr uint32_t kTrnSymbolEscape = 1023;  // the difference follows as a separate field

// Fills whole tiles, and advances the cursor past them. Returns false if a code table is invalid, or if the data ends
// early.
bool TrnHeightDecode(ByteCursor& cursor, std::span<float> tiles);
