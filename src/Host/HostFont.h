// Text in surfaces. A font is used by one thread at a time; texts are UTF-8. Characters that the font lacks come from
// others with more scripts.
#pragma once

#include <string_view>

#include "Host/HostSurface.h"

enum class HostFontFamily { kSans, kMono, kLogo };
enum class HostFontWeight { kRegular, kMedium, kBold };

struct HostFont;
enum class HostFontStems {
    kTrue,   // letters keep their shapes, and the distances of their text
    kSharp,  // their stems fill whole pixels: for letters that are drawn one by one and set on whole pixels
};
HostFont* HostFontOpen(HostFontFamily family, HostFontWeight weight, float size,  // of an em, in pixels
                       HostFontStems stems = HostFontStems::kTrue);
void HostFontClose(HostFont* font);
bool HostFontHas(HostFont* font, char32_t character);  // false: a box stands for it

int32_t HostFontAscent(const HostFont* font);  // from the top of a line down to the letters' feet
int32_t HostFontHeight(const HostFont* font);  // of a line
float HostFontMeasure(HostFont* font, std::string_view text);
size_t HostFontFit(HostFont* font, std::string_view text, float width);  // the bytes of the whole characters that fit
// The bytes of the first line when the text is wrapped at spaces and line feeds; the next line begins behind `next`
// bytes.
size_t HostFontWrap(HostFont* font, std::string_view text, float width, size_t& next);

// The line's top left corner stands at x, y. Only pixels inside the rectangle change.
void HostFontDraw(HostFont* font, const HostSurface& surface, const HostRect& clip, float x, int32_t y, uint32_t color,
                  std::string_view text);
