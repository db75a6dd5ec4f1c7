// A grid of colour swatches, one of which is selected.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"

struct ColorPickColors {
    std::span<const uint32_t> colors;  // the number of colours can't change later
    int32_t selected = -1;
};
struct ColorPickCreate {  // the creation parameter points to it
    ColorPickColors colors;
    uint32_t rows = 1;
    bool areCapeColors = false;  // true: packed by ConstColorPack; false: the dyes of items
    bool isFirstEmpty = false;   // the first swatch stands for no colour
};
FrameProcedure GmCtlColorPickProc;
constexpr uint32_t kColorPicked = 6;  // the player has picked a colour. data: its index

constexpr CtlMessage<int32_t()> ColorPickGetSelection{64};
constexpr CtlMessage<void(int32_t)> ColorPickSelect{65};
constexpr CtlMessage<void(ColorPickColors)> ColorPickSetColors{66};
