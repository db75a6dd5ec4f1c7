// The last step of drawing text: from the coverage of its letters to coloured pixels, with an outline, a shadow or a
// glow. A colour's pixels are worked out once, for every coverage and every strength of the shadow behind it.
#pragma once

#include "Engine/Image/Image.h"

// Coverage between the thresholds fades in, then goes from a darker colour to the plain one, then to a highlight.
struct FntThresholds {
    uint8_t alphaStart = 0;
    uint8_t alphaEnd = 255;
    uint8_t colorStart = 255;  // at least 1
    uint8_t colorEnd = 255;
    bool operator==(const FntThresholds&) const = default;
};

// The pixels, in the low bits of each value: 256 for each strength of the shadow, the first 256 without one.
constexpr uint32_t kFntShadows = 17;
using FntColorTable = uint32_t[kFntShadows * 256];
const FntColorTable& FntColorRampGet(ImgFormat format, uint32_t color, const FntThresholds& thresholds);
void FntColorPurge(bool all);  // once a frame: frees colours that no text has used for long

enum FntEffects : uint32_t {
    kFntBold = 0x1,
    kFntInverse = 0x4,
    kFntOutline = 0x8,
    kFntShadow = 0x10,    // to the right and down
    kFntShadowUp = 0x20,  // to the left and up
    kFntGlow = 0x40,
    kFntEffects = 0x7D,  // other bits mean nothing here
};
// Draws one effect; for pixels and effects that don't go together, plain text. The rows of `coverage` follow one
// another; those of `to` are a pitch of pixels apart.
void FontConvert(void* to, uint32_t pitch, uint32_t bytesPerPixel, const uint8_t* coverage, ImgSize size,
                 uint32_t effects, const FntColorTable& colors);
