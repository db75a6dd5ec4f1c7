// A grid of colour swatches, one of which is selected.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"

struct ColorPickColors {
    std::span<const uint32_t> colors;  // ColorPickSetColors can't change the number of colours
    int32_t selected = -1;
};
struct ColorPickCreate {  // the create parameter points to this record
    ColorPickColors colors;
    uint32_t rows = 1;
    bool areCapeColors = false;  // the colours are packed by ConstColorPack; false: the colours are dyes for items
    bool isFirstEmpty = false;   // the first swatch stands for no colour
};
FrameProcedure GmCtlColorPickProc;
// Notifies the parent that the player has picked a colour. Data: the colour's index.
constexpr uint32_t kColorPicked = 6;

constexpr CtlMessage<int32_t()> ColorPickGetSelection{64};
constexpr CtlMessage<void(int32_t)> ColorPickSelect{65};
constexpr CtlMessage<void(ColorPickColors)> ColorPickSetColors{66};
