// Places frames in a rectangle, one after another: each at a side of the space that is left. With kMarginsSubtractWidth
// or kMarginsSubtractHeight, that space shrinks by the frame's width or height.
//
//     FrRect left = {10, 10, width - 10, height - 10};
//     MarginsPlaceFrame(button, kMarginsRight | kMarginsBottom | kMarginsSubtractHeight, left);
//     MarginsPlaceFrame(text, kMarginsFill, left);
#pragma once

#include "Engine/Frame/FrTypes.h"

enum MarginsFlags : uint32_t {
    kMarginsBottom = 0x1,
    kMarginsCenter = 0x2,  // centres the frame in each direction without another flag
    kMarginsLeft = 0x4,
    kMarginsRight = 0x8,
    kMarginsTop = 0x10,
    kMarginsFillWidth = 0x20,
    kMarginsFillHeight = 0x40,
    kMarginsFill = kMarginsFillWidth | kMarginsFillHeight,
    kMarginsSubtractWidth = 0x80,
    kMarginsSubtractHeight = 0x100,
};
// Without a limit, a frame gets its preferred size.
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

// Places the frame and returns its rectangle. All rectangles are in the client coordinates of the frame's parent.
FrRect MarginsPlaceFrame(HFrame frame, uint32_t flags, FrRect& rect, const MarginsSize& size = {});
// Like MarginsPlaceFrame, but doesn't move the frame. Enlarges `extent` so that the frame fits in. With
// kMarginsSubtractWidth, the frame's width is added to that of `extent`; otherwise, `extent` gets the greater of the
// two. The same goes for heights.
FrRect MarginsMeasureFrame(HFrame frame, uint32_t flags, FrRect& rect, Vec2& extent, const MarginsSize& size = {});
// Gives a frame the rectangle that was measured. If the frame should fill the remaining space and there is none, the
// frame becomes too small to be seen. With a size of 0, it would get its preferred size, and cover other frames.
void MarginsPlaceMeasuredFrame(HFrame frame, uint32_t flags, const FrRect& measured);

// Shrinks `rect` by `amount` at the sides that the flags name. MarginsInsetRectAccumulate also enlarges `extent` by
// what `rect` has lost.
void MarginsInsetRect(uint32_t flags, FrRect& rect, float amount);
void MarginsInsetRectAccumulate(uint32_t flags, FrRect& rect, float amount, Vec2& extent);
