// Reads single alphas of a DXT5 level, and unpacks textures that have two alpha masks in one channel.

#include "Base/rtl/RtlMath.h"
#include "Engine/Image/Dxt.h"

uint32_t ImgSampleDxt5Alpha(const uint8_t* level, ImgFormat format, ImgSize levelSize, float u, float v) {
    EdCheck(level && format == kImgDxt5 && levelSize.width && levelSize.height);
    EdCheck(u >= 0 && u <= 1 && v >= 0 && v <= 1);
    auto x = uint32_t(MathFloorInt(float(levelSize.width - 1) * u));
    auto y = uint32_t(MathFloorInt(float(levelSize.height - 1) * v));
    size_t block = y / 4 * size_t((levelSize.width + 3) / 4) + x / 4;
    auto half = ImgLoad<uint64_t>(level + block * 16);
    uint32_t pixel = y % 4 * 4 + x % 4;
    uint64_t index = half >> (16 + 3 * pixel) & 7;
    return ImgDxtAlphaPalette(half)[index];
}

namespace {

uint32_t StretchAlpha(uint32_t color, ImgAlphaRange range) {
    uint32_t alpha = ImgAlphaOf(color);
    if (range == kImgUnpackLower)
        alpha = alpha < 128 ? 2 * alpha : 255;
    else
        alpha = alpha < 128 ? 0 : 2 * (alpha - 128);  // at most 254
    return (color & 0xFFFFFF) | alpha << 24;
}

}  // namespace

bool ImgUnpackAlphaIsPossible(ImgFormat format) { return format == kImgArgb8888 || format == kImgDxt5; }

void ImgUnpackLevels(const ImgView& image, ImgAlphaRange range) {
    EdCheck(ImgUnpackAlphaIsPossible(image.format));
    for (uint32_t level = 0; level < image.levelCount; ++level) {
        uint8_t* at = image.levels[level];
        uint8_t* end = at + ImgCalcLevelBytes(image.format, image.size, level);
        if (image.format == kImgArgb8888) {
            for (; at < end; at += 4) ImgStore(at, StretchAlpha(ImgLoad<uint32_t>(at), range));
            continue;
        }
        for (; at < end; at += 16) {
            auto alphas = ImgLoad<uint64_t>(at);
            if ((alphas & 0xFFFF) == 0) continue;  // all alphas are 0 or 255
            DxtPixels pixels = {};
            ImgDxtDecodeAlpha8(pixels, alphas);
            for (uint32_t& pixel : pixels) pixel = StretchAlpha(pixel, range);
            ImgStore(at, ImgDxtEncodeAlpha8(pixels));
        }
    }
}
