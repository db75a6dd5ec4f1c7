// Colour arithmetic for all formats: channels of different widths, luminance, and alpha blending.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t ImgArgb(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
    return alpha << 24 | red << 16 | green << 8 | blue;
}
constexpr uint32_t ImgAlphaOf(uint32_t color) { return color >> 24; }
constexpr uint32_t ImgRedOf(uint32_t color) { return color >> 16 & 0xFF; }
constexpr uint32_t ImgGreenOf(uint32_t color) { return color >> 8 & 0xFF; }
constexpr uint32_t ImgBlueOf(uint32_t color) { return color & 0xFF; }
// Whether the pixel is visible in formats whose alpha is a single bit.
constexpr bool ImgAlphaBitOf(uint32_t color) { return ImgAlphaOf(color) >= 128; }

// Convert a channel of 0, 1, 4, 5, 6 or 8 bits to 8 bits, and back to the same value. A channel without bits counts as
// full.
template <class Number>
constexpr Number ImgWiden(Number value, uint32_t width) {
    if (width == 0) return 255;
    if (width == 1) return Number(value * 255);
    // The highest bits are repeated below, so that a full channel becomes 255.
    return Number(value << (8 - width) | value >> (2 * width - 8));
}
template <class Number>
constexpr Number ImgNarrow(Number value, uint32_t width) {
    if (width == 0) return 0;
    if (width == 1) return value >> 7;
    // Scales the range up to 255 to the range up to 2^width - 1, and rounds.
    return Number(value - (value >> width) + (128 >> width)) >> (8 - width);
}

// Divides by 255. Works for values up to 65,153.
constexpr uint32_t ImgFloorDivide255(uint32_t value) { return (value + 1 + (value >> 8)) >> 8; }

// Weighs the channels by how bright they look. The luminance of a grey is the grey itself, so white gives 255.
constexpr uint32_t ImgLuminance(uint32_t color) {
    return (ImgRedOf(color) * 14443 + ImgGreenOf(color) * 46649 + ImgBlueOf(color) * 4701) >> 16;
}

// Blending works in fifteenths, the precision of a 4-bit alpha.
constexpr uint32_t ImgFifteenths(uint32_t alpha) { return ImgFloorDivide255(alpha * 15 + 128); }

// Returns `fifteenths` / 15 of a channel. The shares for `fifteenths` and 15 - `fifteenths` add up to exactly
// `channel`.
constexpr uint32_t ImgShare(uint32_t fifteenths, uint32_t channel) {
    // part * channel / 15, rounded
    auto lesser = [channel](uint32_t part) { return ((part * channel + 8) * 4370) >> 16; };
    return fifteenths < 8 ? lesser(fifteenths) : channel - lesser(15 - fifteenths);
}

// Blends `over` onto `under` by its alpha. The result has the larger alpha of the two.
constexpr uint32_t ImgBlend(uint32_t over, uint32_t under) {
    uint32_t weight = ImgFifteenths(ImgAlphaOf(over));
    auto mix = [weight](uint32_t a, uint32_t b) { return ImgShare(weight, a) + ImgShare(15 - weight, b); };
    uint32_t alpha = ImgAlphaOf(over) > ImgAlphaOf(under) ? ImgAlphaOf(over) : ImgAlphaOf(under);
    return ImgArgb(alpha, mix(ImgRedOf(over), ImgRedOf(under)), mix(ImgGreenOf(over), ImgGreenOf(under)),
                   mix(ImgBlueOf(over), ImgBlueOf(under)));
}
