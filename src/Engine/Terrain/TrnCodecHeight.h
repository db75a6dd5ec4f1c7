// The heights of a delivered terrain. Each tile of 32 x 32 is 64 blocks of 4 x 4; a block is its mean and 15
// differences between halves, in a Huffman code that the tile brings along:
//
//     least mean (16 bits), width of the means - 1 (4), least escaped difference (16), width of those - 1 (4)
//     width of the counts - 1 (8), how many codes have 1 to 18 bits, their symbols (10 each)
//     the blocks, row by row; padding to a whole byte
#pragma once

#include <array>

#include "Base/rtl/ByteCursor.h"

constexpr uint32_t kTrnLongestCode = 18, kTrnSymbolBits = 10;
constexpr uint32_t kTrnSymbolZero = 512;     // a symbol is a difference plus this
constexpr uint32_t kTrnSymbolEscape = 1023;  // the difference follows as a field of its own

// Fills whole tiles, and moves the cursor behind them. False: a code table is impossible, or the data end early.
bool TrnHeightDecode(ByteCursor& cursor, std::span<float> tiles);
