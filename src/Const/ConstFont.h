// The interface's fonts and text styles.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

// A font has a glyph file for each of these ranges, in numbers that follow one another.
struct ConstFontRange {
    uint32_t first, end;
};
std::span<const ConstFontRange> ConstFontGetRanges();

constexpr uint32_t kConstFontSizes = 3;  // that a player can choose from; 0 is the smallest
struct ConstFont {
    uint32_t height;  // of a line, in pixels
    uint32_t firstGlyphFile;
};
const ConstFont& ConstFontGet(uint32_t style, uint32_t size);

// The rows of ConstTxtStyleGetAll.
enum TxtStyle : uint32_t {
    kStyleText,
    kStyleButton,
    kStyleDetail,  // beside something larger
    kStyleSmall,   // these three are of one size, for what can be clicked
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
    const char16_t* name;  // for "<font=$Title>"
    uint32_t fontStep;     // up from the smallest font
    uint32_t glyphFlags;   // GrTextFlags
    uint32_t color;        // ARGB
};
std::span<const ConstTxtStyle> ConstTxtStyleGetAll();
