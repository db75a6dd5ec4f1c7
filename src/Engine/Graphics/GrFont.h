// Text: fonts whose letters come from glyph files, and lines of text as models that are drawn like any other.
//
//     HGrFont font = GrFontCreate(true, {20, 24});
//     GrFontAddRange(font, 33, 127, name);       // read when one of its letters is first needed
//     HGrModel line = GrFontBuildModel(font, u"Hello", 24, {10, 10, 0}, clip, 0xFFFFFFFF);
#pragma once

#include <string_view>

#include "Engine/Graphics/GrTypes.h"

struct GrFontMetrics {  // in pixels of the glyphs' pictures
    uint32_t maxGlyphWidth;
    uint32_t lineHeight;
};
// With `findsThresholds`, the glyphs' pixels decide which parts are soft edges and which are full strokes. Otherwise
// the glyphs are drawn as they are.
HGrFont GrFontCreate(bool findsThresholds, const GrFontMetrics& metrics);
HGrFont GrFontCreateBuiltin();
void GrFontAddRange(HGrFont font, uint32_t first, uint32_t end, const char16_t* glyphFile);
GrFontMetrics GrFontGetMetrics(HGrFont font);

enum GrTextFlags : uint32_t {
    kGrTextBold = 0x1,
    kGrTextMarks = 0x2,  // an underscore underlines the next letter; two show an underscore
    kGrTextInverse = 0x4,
    kGrTextOutline = 0x8,
    kGrTextShadow = 0x10,
    kGrTextShadowUp = 0x20,
    kGrTextGlow = 0x40,
    kGrTextStrike = 0x80,
    kGrTextUnderline = 0x100,
};

// How many characters of a line fit into a width, and the width that they take.
struct GrTextExtent {
    uint32_t count;
    float width;
};
GrTextExtent GrFontMeasureText(HGrFont font, std::u16string_view text, float maxWidth, float height,
                               uint32_t flags = 0);

// Makes a model of one line of text. Its lower left corner is at `place`, and y points up. Anything outside `clip` is
// cut off.
HGrModel GrFontBuildModel(HGrFont font, std::u16string_view text, float height, const Vec3& place, const GrRect& clip,
                          GrArgb color, uint32_t flags = 0);
