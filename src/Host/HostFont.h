// Draws text into surfaces. Only one thread at a time may use a font. Texts are UTF-8. Characters that a font lacks
// come from fallback fonts.
#pragma once

#include <string>
#include <string_view>

#include "Host/HostSurface.h"

enum class HostFontFamily { kSans, kMono, kLogo };
enum class HostFontWeight { kRegular, kMedium, kBold };

struct HostFont;
enum class HostFontStems {
    kTrue,   // letters keep their exact shapes and spacing
    kSharp,  // stems fill whole pixels: for letters that are drawn one by one, at whole pixels
};
HostFont* HostFontOpen(HostFontFamily family, HostFontWeight weight, float size,  // the em size, in pixels
                       HostFontStems stems = HostFontStems::kTrue);
void HostFontClose(HostFont* font);
// Returns the name of a file that the font needs, but that isn't installed. Empty: all are installed.
std::string HostFontFindMissingFile(const HostFont* font);
bool HostFontHas(HostFont* font, char32_t character);  // false: the character is drawn as a box

int32_t HostFontAscent(const HostFont* font);  // from the top of a line down to the baseline
int32_t HostFontHeight(const HostFont* font);  // the height of a line
float HostFontMeasure(HostFont* font, std::string_view text);
// Returns how many bytes of the text fit, in whole characters.
size_t HostFontFit(HostFont* font, std::string_view text, float width);
// Wraps the text at spaces and line feeds. Returns the length of the first line in bytes; the second line begins at the
// offset `next`.
size_t HostFontWrap(HostFont* font, std::string_view text, float width, size_t& next);

// Draws a line of text with its top left corner at `x`, `y`. Only pixels inside `clip` change.
void HostFontDraw(HostFont* font, const HostSurface& surface, const HostRect& clip, float x, int32_t y, uint32_t color,
                  std::string_view text);
