// The last step of drawing text: turns the coverage of letters into coloured pixels, with an outline, a shadow or a
// glow. Each text colour has a table with the pixels for every coverage, and for every strength of the shadow behind
// the text.
#pragma once

#include "Engine/Image/Image.h"

// How a pixel's colour depends on its coverage. From alphaStart to alphaEnd, the pixel becomes opaque, in a darker
// colour. After that, the colour changes: it is the plain one at colorStart, and a highlight from colorEnd on.
struct FntThresholds {
    uint8_t alphaStart = 0;
    uint8_t alphaEnd = 255;
    uint8_t colorStart = 255;  // at least 1
    uint8_t colorEnd = 255;
    bool operator==(const FntThresholds&) const = default;
};

// The pixels of a text colour: for each strength of the shadow 256 pixels, one for each coverage. The first 256 are
// without a shadow. Pixels of 8 or 16 bits are in the low bits.
constexpr uint32_t kFntShadowStrengths = 17;
using FntColorTable = uint32_t[kFntShadowStrengths * 256];
const FntColorTable& FntColorRampGet(ImgFormat format, uint32_t color, const FntThresholds& thresholds);
void FntColorPurge(bool all);  // call this once a frame: frees colours that haven't been used for long

enum FntEffects : uint32_t {
    kFntBold = 0x1,
    kFntInverse = 0x4,
    kFntOutline = 0x8,
    kFntShadow = 0x10,    // to the right and down
    kFntShadowUp = 0x20,  // to the left and up
    kFntGlow = 0x40,
    kFntEffects = 0x7D,  // all effects; FontConvert ignores other bits
};
// Draws text with one effect, or plain text if the effect isn't supported for this size of pixels. The rows of
// `coverage` have no gaps; `pitch` is the distance between rows of `to`, in pixels.
void FontConvert(void* to, uint32_t pitch, uint32_t bytesPerPixel, const uint8_t* coverage, ImgSize size,
                 uint32_t effects, const FntColorTable& colors);
