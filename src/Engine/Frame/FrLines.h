// Breaks a text into lines, and places the lines in a rectangle. Works with any font.
#pragma once

#include <functional>

#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"

struct FrLineFont {
    float height;  // line height
    float pixel;   // the size of a pixel; lines begin on whole pixels
    std::function<GrTextExtent(std::u16string_view text, float width)> measure;
};
void FrBreakAndPlaceLines(const FrText& text, const FrLineFont& font, const FrTextOutput& output,
                          Array<FrTextLine>& lines);
