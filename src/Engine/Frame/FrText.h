// Text in frames: its fonts and styles, its lines in a rectangle, and wording that arrives when it is decoded.
#pragma once

#include <span>
#include <string_view>

#include "Base/rtl/Array.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Text/Text.h"

// The frame gets kFrTextReady with this record, at once or later; only for its latest request of an item.
struct FrTextReady {
    uint32_t item;
    const char16_t* text;  // gone after the message
};
void FrameRequestText(HFrame frame, CodedString text, uint32_t item = 0);

// A frame begins with its parent's text style. Changing it sends kFrFontChanged.
void FrameSetFont(HFrame frame, uint32_t style);
float FrameGetFontHeight(HFrame frame);  // of a line
float FrameFontGetHeight(uint32_t style);
int32_t FrameTextStyleFind(const char16_t* name);  // -1: none has this name

enum FrTextFlags : uint32_t {
    kFrTextCenter = 0x1,
    kFrTextRight = 0x2,
    kFrTextMiddle = 0x4,  // of the height
    kFrTextBottom = 0x8,
    kFrTextOneLine = 0x10,
};
struct FrText {
    std::u16string_view text;
    FrRect rect;
    uint32_t flags = 0;
    int32_t style = -1;       // -1: the frame's own
    uint32_t glyphFlags = 0;  // GrTextFlags, besides the style's
    GrArgb color = 0;         // alpha 0: the style's
};

struct FrTextLine {
    const char16_t* text;
    uint32_t count;      // the letters that it shows
    uint32_t fullCount;  // up to where the next line starts
    FrRect rect;
};
// What a caller wants to know of a text's lines; null: not that.
struct FrTextOutput {
    FrRect* bounds = nullptr;
    uint32_t* count = nullptr;  // the characters in all lines
    Array<FrTextLine>* lines = nullptr;
    Vec2* flow = nullptr;  // in: the first line's indent, and how much higher it lies; out: where the last one ended
};
void FrameLayoutText(HFrame frame, const FrText& text, const FrTextOutput& output, Array<HGrModel>* models = nullptr);
Vec2 FrameMeasureText(HFrame frame, const FrText& text, const FrTextOutput& output = {});

// Shows it; the models stay the frame's.
void FrameContentAddText(HFrame frame, const FrText& text, const FrTextOutput& output = {},
                         Array<HGrModel>* models = nullptr, uint32_t layer = kFrLayerText);

// The start: fonts by set, which goes by language, by text size and by id. Ids without a font take the next one below.
struct FrFontRange {
    uint32_t first, end;
    const char16_t* glyphFile;  // null: the font lacks these letters
};
struct FrFont {
    uint32_t glyphFlags;
    uint32_t maxGlyphWidth;
    uint32_t height;  // in pixels
};
// Without ranges: the built-in letters.
void FrameFontDefine(uint32_t set, uint32_t size, uint32_t id, const FrFont& font, std::span<const FrFontRange> ranges);
void FrameTextStyleDefine(uint32_t style, uint32_t fontId, uint32_t glyphFlags, GrArgb color, const char16_t* name);
