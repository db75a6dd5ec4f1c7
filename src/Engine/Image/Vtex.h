// The format of texture files. Each mip level consists of DXT blocks, and each block of a colour half, an alpha half or
// both (Dxt.h). Halves of a single colour or alpha take only a few bits. A header is followed by one record for each
// level, largest first:
//
//     "VTEX" or "VTTX", name of the format, width and height (16 bits each)
//     record size, flags, a stream of bits for each pass in the flags, then all other halves in full
//
// Every number is little-endian. The bits are in 32-bit words, highest bit first.
#pragma once

#include "Base/rtl/ByteCursor.h"
#include "Engine/Image/Dxt.h"
#include "Engine/Image/File.h"

constexpr uint32_t kVtexTag = ByteCursorTag("VTEX");
constexpr uint32_t kVttxTag = ByteCursorTag("VTTX");
constexpr uint32_t kVtexHeaderBytes = 12;
constexpr uint32_t kVtexRecordBytes = 8;  // the part of a record before its coded data

// A pass stores some halves of some blocks as a few bits. These halves are settled: later passes skip them.
enum VtexPasses : uint32_t {
    kVtexClear = 0x01,   // DXT1 blocks without a visible pixel
    kVtexAlpha4 = 0x02,  // 4-bit alpha halves that are transparent, or have the level's most common alpha
    kVtexAlpha8 = 0x04,  // 8-bit alpha halves, coded like those of kVtexAlpha4
    kVtexColor = 0x08,   // colour halves that have the level's most common colour
    kVtexBorder = 0x10,  // terrain: the level has four tiles, and the border of each mirrors the blocks next to it
    kVtexPasses = 0x1F,
};

// A pass divides the blocks into classes, and leaves those of the first class unchanged. The passes for alphas have
// three classes, all others two.
constexpr uint32_t kVtexUnchanged = 0;
constexpr uint32_t kVtexStored = 1, kVtexBlockClasses = 2;
constexpr uint32_t kVtexTransparent = 1, kVtexCommonAlpha = 2, kVtexAlphaClasses = 3;

// The halves of a block that are settled, because a pass has stored them.
enum VtexSettled : uint8_t { kVtexAlphaSettled = 1, kVtexColorSettled = 2, kVtexAllSettled = 3 };

constexpr uint64_t kVtexClearBlock = 0xFFFFFFFFFFFFFFFE;  // a transparent block in DXT1
constexpr uint32_t kVtexLongestRun = 18;                  // in blocks

constexpr bool VtexHasCodingPass(ImgFormat format, VtexPasses pass) {
    DxtLayout layout = ImgDxtLayout(format);
    switch (pass) {
        case kVtexClear: return layout.alpha == DxtAlpha::kBit;
        case kVtexAlpha4: return layout.alpha == DxtAlpha::kSteps;
        // In DXTN, the alpha half holds the red.
        case kVtexAlpha8: return layout.alpha == DxtAlpha::kRange && format != kImgDxtN;
        case kVtexColor: return layout.HasColorHalf();
        default: return layout.alpha == DxtAlpha::kSteps;  // kVtexBorder
    }
}

// Each tile of a terrain texture has a border on every side.
constexpr uint32_t kVtexTileBlocks = 32;
constexpr uint32_t kVtexBorderBlocks = 2;
constexpr ImgSize kVtexTiledSize = {256, 256};
// Whether a column or row of blocks is one of the first two or the last two of a tile.
constexpr bool VtexIsBorder(uint32_t columnOrRow) {
    return (columnOrRow + kVtexBorderBlocks) % kVtexTileBlocks < 2 * kVtexBorderBlocks;
}

// The blocks of one level, and for each block the halves that are settled (VtexSettled).
struct VtexLevel {
    ImgFormat format;
    DxtLayout layout;
    uint32_t columns;
    uint8_t* blocks;
    std::vector<uint8_t> settled;

    VtexLevel(const ImgView& image, uint32_t level);
    uint8_t* AlphaHalf(size_t block) const { return blocks + block * layout.BlockBytes(); }
    uint8_t* ColorHalf(size_t block) const { return AlphaHalf(block) + layout.ColorOffset(); }
    void MarkTileBordersSettled();
};
