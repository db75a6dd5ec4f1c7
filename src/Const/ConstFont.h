// The interface's fonts and text styles.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

// A range of characters. A font has a glyph file for each range, with consecutive numbers.
struct ConstFontRange {
    uint32_t first, end;
};
std::span<const ConstFontRange> ConstFontGetRanges();

constexpr uint32_t kConstFontSizes = 3;  // players can choose one; 0 is the smallest
struct ConstFont {
    uint32_t height;  // a line's height in pixels
    uint32_t firstGlyphFile;
};
const ConstFont& ConstFontGet(uint32_t style, uint32_t size);

// The rows of ConstTxtStyleGetAll.
enum TxtStyle : uint32_t {
    kStyleText,
    kStyleButton,
    kStyleDetail,  // for details beside a larger text
    kStyleSmall,   // for text that can be clicked; kStyleSmallOff and kStyleSmallHovered have the same size
    kStyleSmallOff,
    kStyleSmallHovered,
    kStyleTitleBar,
    kStyleList,
    kStyleLabel,
    kStyleTitle,
    kStyleBanner,
    kStyleSubtitle,
    kStyleBook,
    kStyleBookTitle,
    kStyleBookHeading,
};
struct ConstTxtStyle {
    const char16_t* name;  // as in "<font=$Title>"
    uint32_t fontStep;     // how many sizes above the smallest font
    uint32_t glyphFlags;   // GrTextFlags
    uint32_t color;        // ARGB
};
std::span<const ConstTxtStyle> ConstTxtStyleGetAll();
