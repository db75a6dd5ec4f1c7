// DXT formats store blocks of 4 x 4 pixels. A block has one or two halves of 8 bytes, held here as little-endian
// numbers:
// - a colour half: two RGB 565 colours, then 2 bits for each pixel;
// - an alpha half: either 4 bits for each pixel, or two 8-bit alphas and then 3 bits for each pixel.
#pragma once

#include <array>

#include "Engine/Image/Pixel.h"

enum class DxtAlpha : uint8_t {
    kNone,
    kBit,    // pixels may be transparent, marked in the colour half
    kSteps,  // 16 fixed steps, 4 bits for each pixel (ImgDxtEncodeAlpha4)
    kRange,  // steps between two 8-bit alphas, 3 bits for each pixel (ImgDxtEncodeAlpha8)
};
enum class DxtColor : uint8_t {
    kPlain,
    kPremultiplied,
    kBrightness,  // the alpha half holds a factor for the colour
    kNone,        // there is no colour half, and all pixels are white
    kRedAsAlpha,  // the alpha half holds the red
};

struct DxtLayout {
    DxtAlpha alpha;
    DxtColor color;
    constexpr bool HasAlphaHalf() const { return alpha == DxtAlpha::kSteps || alpha == DxtAlpha::kRange; }
    constexpr bool HasColorHalf() const { return color != DxtColor::kNone; }
    constexpr size_t BlockBytes() const { return HasAlphaHalf() && HasColorHalf() ? 16 : 8; }
    constexpr size_t ColorOffset() const { return HasAlphaHalf() ? 8 : 0; }
};

constexpr DxtLayout ImgDxtLayout(ImgFormat format) {
    switch (format) {
        case kImgDxt1: return {DxtAlpha::kBit, DxtColor::kPlain};
        case kImgDxt2: return {DxtAlpha::kSteps, DxtColor::kPremultiplied};
        case kImgDxt3: return {DxtAlpha::kSteps, DxtColor::kPlain};
        case kImgDxt4: return {DxtAlpha::kRange, DxtColor::kPremultiplied};
        case kImgDxt5: return {DxtAlpha::kRange, DxtColor::kPlain};
        case kImgDxtA: return {DxtAlpha::kRange, DxtColor::kNone};
        case kImgDxtL: return {DxtAlpha::kRange, DxtColor::kBrightness};
        default: return {DxtAlpha::kRange, DxtColor::kRedAsAlpha};  // kImgDxtN
    }
}

using DxtPixels = std::array<uint32_t, 16>;  // ARGB 8888, row by row

// The pixels' part of a half, if each pixel has the value 1. Multiplied by n, it gives each pixel the value n.
constexpr uint64_t kDxtColorOnes = 0x55555555;
constexpr uint64_t kDxtStepsOnes = 0x1111111111111111;
constexpr uint64_t kDxtRangeOnes = 0x249249249249;
constexpr uint64_t kDxtColorThrees = 3 * kDxtColorOnes;

// A colour half has four colours if the first one is the larger number, otherwise three. In DXT1, index 3 of a half
// with three colours is a transparent pixel.
constexpr bool ImgDxtIsFourColor(uint64_t half) { return (half & 0xFFFF) > (half >> 16 & 0xFFFF); }
constexpr bool ImgDxtIsOpaqueAsDxt1(uint64_t half) {
    uint64_t indices = half >> 32;
    bool hasIndex3 = indices & indices >> 1 & kDxtColorOnes;  // a pair of bits is set
    return ImgDxtIsFourColor(half) || !hasIndex3;
}
constexpr bool ImgDxtIsFullyClearAsDxt1(uint64_t half) {
    return !ImgDxtIsFourColor(half) && half >> 32 == kDxtColorThrees;
}

// Whether a kRange alpha half is opaque, or transparent, in all pixels. Recognises only the forms that encoders write.
// Index 7 can be exactly 255 (ImgDxtAlphaPalette).
constexpr bool ImgDxtIsOpaqueAlpha8(uint64_t half) {
    uint64_t first = half & 0xFF, second = half >> 8 & 0xFF, indices = half >> 16;
    return (first == 255 && indices == 0) || (second >= first && indices == 0xFFFFFFFFFFFF);
}
constexpr bool ImgDxtIsClearAlpha8(uint64_t half) {
    uint64_t first = half & 0xFF, second = half >> 8 & 0xFF, indices = half >> 16;
    return (first == 0 && indices == 0) || (second == 0 && indices == kDxtRangeOnes);
}

// Returns the colours of a colour half, without alpha. If the half has only three, the last one is repeated.
inline std::array<uint32_t, 4> ImgDxtColorPalette(uint64_t half) {
    uint32_t a = ImgPixelCodec<kImgRgb565>::Load(uint16_t(half)) & 0xFFFFFF;
    uint32_t b = ImgPixelCodec<kImgRgb565>::Load(uint16_t(half >> 16)) & 0xFFFFFF;
    auto mix = [a, b](auto channel) {
        return ImgArgb(0, channel(ImgRedOf(a), ImgRedOf(b)), channel(ImgGreenOf(a), ImgGreenOf(b)),
                       channel(ImgBlueOf(a), ImgBlueOf(b)));
    };
    if (ImgDxtIsFourColor(half))
        return {a, b, mix([](uint32_t x, uint32_t y) { return (2 * x + y + 1) / 3; }),
                mix([](uint32_t x, uint32_t y) { return (x + 2 * y + 1) / 3; })};
    uint32_t mean = mix([](uint32_t x, uint32_t y) { return (x + y + 1) / 2; });
    return {a, b, mean, mean};
}
// Returns the alphas of a kRange alpha half: the two that it stores, then the steps between them. If the first is the
// larger one, these are eight steps in all, otherwise six, and then the exact values 0 and 255.
inline std::array<uint8_t, 8> ImgDxtAlphaPalette(uint64_t half) {
    uint32_t a = half & 0xFF;
    uint32_t b = half >> 8 & 0xFF;
    std::array<uint8_t, 8> palette = {uint8_t(a), uint8_t(b)};
    if (a > b) {
        for (uint32_t i = 1; i < 7; ++i) palette[i + 1] = uint8_t(((7 - i) * a + i * b + 3) / 7);
    } else {
        for (uint32_t i = 1; i < 5; ++i) palette[i + 1] = uint8_t(((5 - i) * a + i * b + 2) / 5);
        palette[6] = 0;
        palette[7] = 255;
    }
    return palette;
}

// Decodes or encodes a whole block. Encoding changes `pixels`.
void ImgDxtDecodeBlock(DxtPixels& pixels, const uint8_t* block, DxtLayout layout);
void ImgDxtEncodeBlock(uint8_t* block, DxtPixels& pixels, DxtLayout layout);

// Decode or encode one half of a block. Decoding an alpha half replaces the pixels' alphas, and keeps their colours.
void ImgDxtDecodeAlpha4(DxtPixels& pixels, uint64_t half);
void ImgDxtDecodeAlpha8(DxtPixels& pixels, uint64_t half);
uint64_t ImgDxtEncodeAlpha4(const DxtPixels& pixels);
uint64_t ImgDxtEncodeAlpha8(const DxtPixels& pixels);
// Pixels whose alpha is below the threshold become transparent.
uint64_t ImgDxtEncodeColor(const DxtPixels& pixels, uint32_t threshold);

// ImgDxtMultiply gives a premultiplied colour. ImgDxtUnmultiply reverses this, but leaves pixels with alpha 0 as they
// are.
constexpr uint32_t ImgDxtMultiply(uint32_t color, uint32_t alpha) {
    auto scale = [alpha](uint32_t channel) { return ImgFloorDivide255(channel * alpha + 128); };
    return ImgArgb(ImgAlphaOf(color), scale(ImgRedOf(color)), scale(ImgGreenOf(color)), scale(ImgBlueOf(color)));
}
constexpr uint32_t ImgDxtUnmultiply(uint32_t color) {
    uint32_t alpha = ImgAlphaOf(color);
    if (alpha == 0 || alpha == 255) return color;
    auto scale = [alpha](uint32_t channel) {
        uint32_t value = (channel * 255 + alpha / 2) / alpha;
        return value < 255 ? value : 255;
    };
    return ImgArgb(alpha, scale(ImgRedOf(color)), scale(ImgGreenOf(color)), scale(ImgBlueOf(color)));
}

// Calls convert(to, from) for each pair of blocks of an area.
template <size_t kToBytes, size_t kFromBytes, class Convert>
void ImgDxtEachBlock(const ImgBltArea& area, Convert convert) {
    for (size_t y = 0; y < (area.size.height + 3) / 4; ++y)
        for (size_t x = 0; x < (area.size.width + 3) / 4; ++x)
            convert(area.to + y * area.toPitch + x * kToBytes, area.from + y * area.fromPitch + x * kFromBytes);
}
