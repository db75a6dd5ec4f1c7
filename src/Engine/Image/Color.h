// Colour arithmetic that all formats share: channels of other widths, luminance, and mixing by alpha.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t ImgArgb(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
    return alpha << 24 | red << 16 | green << 8 | blue;
}
constexpr uint32_t ImgAlphaOf(uint32_t color) { return color >> 24; }
constexpr uint32_t ImgRedOf(uint32_t color) { return color >> 16 & 0xFF; }
constexpr uint32_t ImgGreenOf(uint32_t color) { return color >> 8 & 0xFF; }
constexpr uint32_t ImgBlueOf(uint32_t color) { return color & 0xFF; }

// Channels of 4, 5, 6 or 8 bits to 8 bits and back; widening and narrowing again gives the same value.
constexpr uint32_t ImgWiden(uint32_t value, uint32_t width) { return value << (8 - width) | value >> (2 * width - 8); }
constexpr uint32_t ImgNarrow(uint32_t value, uint32_t width) {
    return (value - (value >> width) + (128u >> width)) >> (8 - width);
}

// The quotient by 255, for values up to 65,153.
constexpr uint32_t ImgDivide255(uint32_t value) { return (value + 1 + (value >> 8)) >> 8; }

// White gives 255, and every grey itself.
constexpr uint32_t ImgLuminance(uint32_t color) {
    return (ImgRedOf(color) * 14443 + ImgGreenOf(color) * 46649 + ImgBlueOf(color) * 4701) >> 16;
}

// Mixing works in fifteenths, the precision of the smallest alphas that are mixed.
constexpr uint32_t ImgFifteenths(uint32_t alpha) { return ImgDivide255(alpha * 15 + 128); }

// `weight` fifteenths of a channel; the two parts of one channel always add up to the whole.
constexpr uint32_t ImgShare(uint32_t weight, uint32_t channel) {
    auto lesser = [channel](uint32_t part) { return ((part * channel + 8) * 4370) >> 16; };  // divides by 15
    return weight < 8 ? lesser(weight) : channel - lesser(15 - weight);
}
