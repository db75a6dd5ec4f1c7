// Text in frames: fonts and styles, lines in a rectangle, and coded strings, which arrive once they are decoded.
#pragma once

#include <span>
#include <string_view>

#include "Base/rtl/Array.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Text/Text.h"

// FrameRequestText sends the frame kFrTextReady with this record, immediately or later. A new request for the same
// `item` cancels the earlier one.
struct FrTextReady {
    uint32_t item;
    const char16_t* text;  // valid only during the message
};
void FrameRequestText(HFrame frame, CodedString text, uint32_t item = 0);

// A frame begins with its parent's text style. Changing it sends kFrFontChanged.
void FrameSetFont(HFrame frame, uint32_t style);
// The height of a line in the frame's text style, or in the given one.
float FrameGetFontHeight(HFrame frame);
float FrameFontGetHeight(uint32_t style);
int32_t FrameTextStyleFind(const char16_t* name);  // -1: no style has this name

enum FrTextFlags : uint32_t {
    kFrTextCenter = 0x1,
    kFrTextRight = 0x2,
    kFrTextMiddle = 0x4,  // vertically centred
    kFrTextBottom = 0x8,
    kFrTextOneLine = 0x10,
};
struct FrText {
    std::u16string_view text;
    FrRect rect;
    uint32_t flags = 0;
    int32_t style = -1;       // -1: the frame's own
    uint32_t glyphFlags = 0;  // GrTextFlags, added to the style's
    GrArgb color = 0;         // alpha 0: the style's
};

struct FrTextLine {
    const char16_t* text;
    uint32_t count;      // how many characters the line shows
    uint32_t fullCount;  // how many characters there are up to the start of the next line
    FrRect rect;
};
// Results that a caller can ask for; null: not needed.
struct FrTextOutput {
    FrRect* bounds = nullptr;
    uint32_t* count = nullptr;  // how many characters of the text the lines take up
    Array<FrTextLine>* lines = nullptr;
    // For text that continues where another one ended. `x` is the first line's indent, and `y` is added to the
    // rectangle's top (0 or less). Receives the same for the next text.
    Vec2* flow = nullptr;
};
void FrameLayoutText(HFrame frame, const FrText& text, const FrTextOutput& output, Array<HGrModel>* models = nullptr);
Vec2 FrameMeasureText(HFrame frame, const FrText& text, const FrTextOutput& output = {});

// Adds the text to the frame's contents. The frame owns the models.
void FrameContentAddText(HFrame frame, const FrText& text, const FrTextOutput& output = {},
                         Array<HGrModel>* models = nullptr, uint32_t layer = kFrLayerText);

// Defining the fonts when the program starts: by set (the language), text size and id. An id without a font uses the
// font of the next lower id.
struct FrFontRange {
    uint32_t first, end;
    const char16_t* glyphFile;  // null: the font lacks these letters
};
struct FrFont {
    uint32_t glyphFlags;
    uint32_t maxGlyphWidth;
    uint32_t height;  // in pixels
};
// Without `ranges`, the font has the letters of GrFontCreateBuiltin.
void FrameFontDefine(uint32_t set, uint32_t size, uint32_t id, const FrFont& font, std::span<const FrFontRange> ranges);
void FrameTextStyleDefine(uint32_t style, uint32_t fontId, uint32_t glyphFlags, GrArgb color, const char16_t* name);
