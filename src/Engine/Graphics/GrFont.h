// Text: fonts whose letters come from glyph files, and lines of text as models that are drawn like any other.
//
//     HGrFont font = GrFontCreate(true, {20, 24});
//     GrFontAddRange(font, 33, 127, name);       // read when one of its letters is first needed
//     HGrModel line = GrFontBuildModel(font, u"Hello", 24, {10, 10, 0}, clip, 0xFFFFFFFF);
#pragma once

#include <string_view>

#include "Engine/Graphics/GrTypes.h"

struct GrFontMetrics {
    uint32_t maxGlyphWidth;  // both in pixels of the glyph pictures
    uint32_t lineHeight;
};
// `isAnalysed`: the glyphs tell where the font's edges are soft and its strokes full; if not, they are taken as drawn.
HGrFont GrFontCreate(bool isAnalysed, const GrFontMetrics& metrics);
HGrFont GrFontCreateBuiltin();
void GrFontAddRange(HGrFont font, uint32_t first, uint32_t end, const char16_t* glyphFile);
GrFontMetrics GrFontGetMetrics(HGrFont font);

enum GrTextFlags : uint32_t {
    kGrTextBold = 0x1,
    kGrTextMarks = 0x2,  // an underscore underlines the next letter, two of them are one underscore
    kGrTextInverse = 0x4,
    kGrTextOutline = 0x8,
    kGrTextShadow = 0x10,
    kGrTextShadowUp = 0x20,
    kGrTextGlow = 0x40,
    kGrTextStrike = 0x80,
    kGrTextUnderline = 0x100,
};

// How many letters of a line fit into a width, and how wide these are.
struct GrTextExtent {
    uint32_t count;
    float width;
};
GrTextExtent GrFontMeasureText(HGrFont font, std::u16string_view text, float maxWidth, float height,
                               uint32_t flags = 0);

// One line, its lower left corner at `place`, y upwards. What lies outside of `clip` is left out.
HGrModel GrFontBuildModel(HGrFont font, std::u16string_view text, float height, const Vec3& place, const GrRect& clip,
                          GrArgb color, uint32_t flags = 0);
