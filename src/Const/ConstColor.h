// The colours of dyed items, teams and capes, mostly as changes to the colours of a texture (GrTextureAdjustColor).
#pragma once

#include <array>

#include "Engine/Graphics/GrTexture.h"
#include "Engine/Text/Text.h"

// A colour change as the tables store it. The defaults change nothing.
struct ConstColorChange {
    uint8_t brightness = 128, contrast = 64, hue = 0, saturation = 64, value = 128;
    bool operator==(const ConstColorChange&) const = default;
};
GrColorChange ConstColorDecode(const ConstColorChange& change);
GrColorChange ConstColorToHsvAdjust(int8_t hue, int8_t saturation, int8_t value);  // each in hundredths

// An item's colour is a packed colour change or, with the flag kItemDyed, up to four dyes of 4 bits each.
constexpr uint32_t kItemDefaultColor = 57400;  // a packed colour change that changes nothing
constexpr uint32_t kConstDyes = 14;            // 0 is none
constexpr uint32_t kConstTints = 50;           // kinds of materials, each of which takes dyes in its own way
GrColorChange ConstItemColorGet(uint32_t color, uint32_t itemFlags, uint32_t tint);
bool ConstItemColorIsDefault(uint32_t color, uint32_t itemFlags);
const ConstColorChange& ConstItemGetDyeColor(uint32_t dye, uint32_t tint);
uint32_t ConstDyesGetAverageColor(std::span<const uint32_t> dyes);  // ARGB; needs at least one dye
TextId ConstItemGetDyeName(uint32_t dye);

// Teams are numbered from 1; those above 7 look like team 7.
uint32_t ConstColorGetTeamColor(uint32_t team);      // ARGB
uint32_t ConstColorGetTeamTextColor(uint32_t team);  // a lighter colour, for text
GrColorChange ConstColorGetTeamColors(uint32_t team);
TextId ConstColorGetTeamText(uint32_t team);

// The colours of capes: 16 hues in 16 levels of brightness.
struct ConstHueAndLevel {
    uint32_t hue, level;
};
uint32_t ConstColorPack(uint32_t hue, uint32_t level);
ConstHueAndLevel ConstColorUnpack(uint32_t packed);
GrColorChange ConstColorDecodePair(ConstHueAndLevel color);

class ConstCellReader;
bool ConstRead(ConstCellReader& cell, ConstColorChange& change);
