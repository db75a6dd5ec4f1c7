// Mirrors images in place. Blocks are moved and their indices rearranged, so nothing has to be encoded again. The only
// exceptions are long thin levels, if the side that is mirrored doesn't fill whole blocks.

#include <algorithm>
#include <utility>
#include <vector>

#include "Engine/Image/Dxt.h"

namespace {

struct Axes {
    bool x, y;  // which of the coordinates are mirrored
    ImgPoint Mirror(ImgPoint at, ImgSize size) const {
        return {x ? size.width - 1 - at.x : at.x, y ? size.height - 1 - at.y : at.y};
    }
};

// Swaps each pixel or block with the opposite one. mirror(at) mirrors the pixels inside a block.
template <class Mirror>
void ExchangeElements(uint8_t* level, ImgSize count, size_t bytes, Axes axes, Mirror mirror) {
    for (uint32_t y = 0; y < count.height; ++y)
        for (uint32_t x = 0; x < count.width; ++x) {
            ImgPoint opposite = axes.Mirror({x, y}, count);
            size_t place = y * size_t(count.width) + x;
            size_t oppositePlace = opposite.y * size_t(count.width) + opposite.x;
            if (place > oppositePlace) continue;  // already swapped
            uint8_t* at = level + place * bytes;
            uint8_t* other = level + oppositePlace * bytes;
            mirror(at);
            if (at == other) continue;
            mirror(other);
            std::swap_ranges(at, at + bytes, other);
        }
}

// Mirrors the upper left part of a half, which has this size. The pixels' values have `bits` bits each, and begin at
// bit `shift`.
uint64_t MirrorValues(uint64_t half, int bits, int shift, ImgSize size, Axes axes) {
    uint64_t mask = (uint64_t(1) << bits) - 1;
    uint64_t result = half;
    for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x) {
            ImgPoint from = axes.Mirror({x, y}, size);
            int toShift = shift + int(y * 4 + x) * bits;
            int fromShift = shift + int(from.y * 4 + from.x) * bits;
            result = (result & ~(mask << toShift)) | (half >> fromShift & mask) << toShift;
        }
    return result;
}

void MirrorBlock(uint8_t* block, DxtLayout layout, ImgSize size, Axes axes) {
    auto mirror = [&](uint8_t* half, int bits, int shift) {
        ImgStore(half, MirrorValues(ImgLoad<uint64_t>(half), bits, shift, size, axes));
    };
    // Dxt.h describes the halves.
    if (layout.alpha == DxtAlpha::kSteps) mirror(block, 4, 0);
    if (layout.alpha == DxtAlpha::kRange) mirror(block, 3, 16);
    if (layout.HasColorHalf()) mirror(block + layout.ColorOffset(), 2, 32);
}

void FlipPixels(uint8_t* level, ImgSize size, size_t bytes, Axes axes) {
    ExchangeElements(level, size, bytes, axes, [](uint8_t*) {});
}

void FlipThroughPixels(uint8_t* level, ImgFormat format, ImgSize size, Axes axes) {
    std::vector<uint32_t> colors(size.width * size_t(size.height));
    auto* pixels = reinterpret_cast<uint8_t*>(colors.data());
    ImgView inBlocks = {format, size, 1, &level};
    ImgView inPixels = {kImgArgb8888, size, 1, &pixels};
    ImgBltConvert(inPixels, inBlocks);
    FlipPixels(pixels, size, sizeof(uint32_t), axes);
    ImgBltConvert(inBlocks, inPixels);
}

}  // namespace

void ImgFlipImage(const ImgView& image, bool flipX, bool flipY) {
    if (!flipX && !flipY) return;
    Axes axes = {flipX, flipY};
    bool hasBlocks = ImgFmtGetFlags(image.format) & kImgFmtBlocks;
    DxtLayout layout = ImgDxtLayout(image.format);
    for (uint32_t i = 0; i < image.levelCount; ++i) {
        ImgSize size = ImgCalcLevelSize(image.size, i);
        uint8_t* level = image.levels[i];
        bool hasWholeBlocks = (!flipX || size.width % 4 == 0) && (!flipY || size.height % 4 == 0);
        if (!hasBlocks)
            FlipPixels(level, size, ImgFmtGetBitsPerPixel(image.format) / 8, axes);
        else if (hasWholeBlocks)
            ExchangeElements(level, {(size.width + 3) / 4, (size.height + 3) / 4}, layout.BlockBytes(), axes,
                             [&](uint8_t* block) {
                                 MirrorBlock(block, layout, {4, 4}, axes);
                             });
        else if (size.width <= 4 && size.height <= 4)
            MirrorBlock(level, layout, size, axes);
        else
            FlipThroughPixels(level, image.format, size, axes);
    }
}
