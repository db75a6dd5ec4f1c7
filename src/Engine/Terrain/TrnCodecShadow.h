// Where the sun doesn't reach: for each chunk a picture of bits, 8 x 8 to a cell, with a rim of one cell around it.
//
// It is stored row by row as the lengths of its runs, beginning with light. A byte of 255 is 254 bits of a run that
// goes on.
#pragma once

#include <array>
#include <vector>

#include "Base/rtl/ByteCursor.h"

constexpr uint32_t kTrnShadowCellBits = 8;
constexpr uint32_t kTrnShadowRowBytes = 34, kTrnShadowSide = kTrnShadowRowBytes * 8;

struct TrnShadowImage {
    bool Get(uint32_t x, uint32_t y) const { return rows[y][x / 8] & 0x80 >> x % 8; }
    void Set(uint32_t x, uint32_t y) { rows[y][x / 8] |= uint8_t(0x80 >> x % 8); }
    bool operator==(const TrnShadowImage&) const = default;

    std::array<std::array<uint8_t, kTrnShadowRowBytes>, kTrnShadowSide> rows{};
};

// The cells of a chunk that lie in shadow altogether.
struct TrnFullShadows {
    bool Get(uint32_t x, uint32_t y) const { return bits[4 * y + x / 8] & 0x80 >> x % 8; }
    void Set(uint32_t x, uint32_t y) { bits[4 * y + x / 8] |= uint8_t(0x80 >> x % 8); }

    std::array<uint8_t, 128> bits{};
};

std::vector<uint8_t> TrnCodecShadowEncode(const TrnShadowImage& image);
bool TrnCodecShadowDecode(ByteCursor runs, TrnShadowImage& image);  // false: they don't make whole rows
