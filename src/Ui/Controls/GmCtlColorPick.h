// Swatches in a grid, of which one is chosen.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"

struct ColorPickColors {
    std::span<const uint32_t> colors;  // always as many
    int32_t selected = -1;
};
struct ColorPickCreate {  // the create parameter points to it
    ColorPickColors colors;
    uint32_t rows = 1;
    bool areCapeColors = false;  // ConstColorPack; if not, the dyes of items
    bool isFirstEmpty = false;   // it stands for no colour
};
FrameProcedure GmCtlColorPickProc;
constexpr uint32_t kColorPicked = 6;  // by the player. data: its index

constexpr CtlMessage<int32_t()> ColorPickGetSelection{64};
constexpr CtlMessage<void(int32_t)> ColorPickSelect{65};
constexpr CtlMessage<void(ColorPickColors)> ColorPickSetColors{66};
