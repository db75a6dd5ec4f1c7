// The fonts and text styles that are in use.
#pragma once

#include <string>

#include "Engine/Frame/FrTypes.h"

struct FrOpenFont {
    HGrFont font = nullptr;
    uint32_t glyphFlags = 0;
    uint32_t height = 0;  // line height in pixels
};
FrOpenFont FrFontGet(uint32_t id);  // from the selected set and size; stays open until these change

struct FrTextStyle {
    uint32_t fontId = 0;
    uint32_t glyphFlags = 0;
    GrArgb color = 0xFFFFFFFF;
    std::u16string name;
};
const FrTextStyle& FrTextStyleGet(uint32_t style);
