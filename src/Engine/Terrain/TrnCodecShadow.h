// Shadows on the ground: for each chunk a bitmap with 8 x 8 bits per cell, and with a border of one cell around the
// chunk. Each row is run-length encoded, and begins with a lit run. A byte of 255 stands for 254 bits of a run that
// continues.
#pragma once

#include <array>
#include <vector>

#include "Base/rtl/ByteCursor.h"

constexpr uint32_t kTrnShadowCellSide = 8;
constexpr uint32_t kTrnShadowRowBytes = 34;  // a byte for each cell, with those of the border
constexpr uint32_t kTrnShadowSide = kTrnShadowRowBytes * 8;

struct TrnShadowImage {
    bool Get(uint32_t x, uint32_t y) const { return rows[y][x / 8] & 0x80 >> x % 8; }
    void Set(uint32_t x, uint32_t y) { rows[y][x / 8] |= uint8_t(0x80 >> x % 8); }
    bool operator==(const TrnShadowImage&) const = default;

    std::array<std::array<uint8_t, kTrnShadowRowBytes>, kTrnShadowSide> rows{};
};

// The cells of a chunk that lie entirely in shadow.
struct TrnDarkCells {
    bool Get(uint32_t x, uint32_t y) const { return bits[4 * y + x / 8] & 0x80 >> x % 8; }
    void Set(uint32_t x, uint32_t y) { bits[4 * y + x / 8] |= uint8_t(0x80 >> x % 8); }

    std::array<uint8_t, 128> bits{};
};

std::vector<uint8_t> TrnCodecShadowEncode(const TrnShadowImage& image);
bool TrnCodecShadowDecode(ByteCursor runs, TrnShadowImage& image);  // false: the runs don't make up whole rows
