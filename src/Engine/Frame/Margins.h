// Stacks frames in a rectangle: each is placed at a side of what is left, and uses it up.
//
//     FrRect left = {10, 10, width - 10, height - 10};
//     MarginsPlaceFrame(button, kMarginsRight | kMarginsBottom | kMarginsUseHeight, left);
//     MarginsPlaceFrame(text, kMarginsFill, left);
#pragma once

#include "Engine/Frame/FrTypes.h"

enum MarginsFlags : uint32_t {
    kMarginsBottom = 0x1,
    kMarginsCenter = 0x2,  // where no side is named
    kMarginsLeft = 0x4,
    kMarginsRight = 0x8,
    kMarginsTop = 0x10,
    kMarginsFillWidth = 0x20,
    kMarginsFillHeight = 0x40,
    kMarginsFill = kMarginsFillWidth | kMarginsFillHeight,
    kMarginsUseWidth = 0x80,
    kMarginsUseHeight = 0x100,
};
// Without a limit, frames get the size that they want.
enum MarginsLimits : uint32_t {
    kMarginsFixedWidth = 0x1,
    kMarginsMaxWidth = 0x2,
    kMarginsMinWidth = 0x4,
    kMarginsFixedHeight = 0x8,
    kMarginsMaxHeight = 0x10,
    kMarginsMinHeight = 0x20,
};
struct MarginsSize {
    uint32_t limits = 0;
    float width = 0;
    float height = 0;
};

// Rectangles are in the client coordinates of the frame's parent. The result is the frame's place.
FrRect MarginsPlaceFrame(HFrame frame, uint32_t flags, FrRect& rect, const MarginsSize& size = {});
// Places nothing, but adds to `extent` what the frame needs: beside the others where it uses the space up.
FrRect MarginsMeasureFrame(HFrame frame, uint32_t flags, FrRect& rect, Vec2& extent, const MarginsSize& size = {});
// Gives a frame the place that was measured. Where it is to fill what isn't there, it can't be seen; with size 0 it
// would have the size that it wants, and lie over the others.
void MarginsSetRect(HFrame frame, uint32_t flags, const FrRect& place);

// Takes some space off at the sides that the flags name. The second adds what it took to `extent`.
void MarginsInsetRect(uint32_t flags, FrRect& rect, float amount);
void MarginsInsetRectAccumulate(uint32_t flags, FrRect& rect, float amount, Vec2& extent);
