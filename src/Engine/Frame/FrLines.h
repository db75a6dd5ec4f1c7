// Where the letters of a text go: its lines in a rectangle, for any font.
#pragma once

#include <functional>

#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"

struct FrLineFont {
    float height;  // of a line
    float pixel;   // lines begin on whole ones
    std::function<GrTextExtent(std::u16string_view text, float width)> measure;
};
void FrPlaceLines(const FrText& text, const FrLineFont& font, const FrTextOutput& output, Array<FrTextLine>& lines);
