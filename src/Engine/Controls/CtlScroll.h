// Scroll bars. A bar scrolls nothing by itself: it notifies its parent of what the player wants, and the parent then
// sets the bar's position.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure CtlScrollProc;

enum CtlScrollStyle : uint32_t {
    kCtlScrollIsHorizontal = 0x800,
    kCtlScrollIsReversed = 0x1000,  // positions begin at the bottom, or on the right
    kCtlScrollHasOnlyArrows = 0x2000,
};
enum CtlScrollNotify : uint32_t {
    kCtlScrollStepForward = 6,
    kCtlScrollStepBack = 7,
    kCtlScrollPageForward = 8,
    kCtlScrollPageBack = 9,
    kCtlScrollMoved = 10,  // data: the new position
};
enum CtlScrollPart : uint32_t {  // forward means down, or to the right
    kCtlScrollNone = 0,
    kCtlScrollForwardArrow = 1,
    kCtlScrollBackArrow = 2,
    kCtlScrollForwardTrack = 3,
    kCtlScrollBackTrack = 4,
    kCtlScrollThumb = 5,
};
enum CtlScrollPaint : uint32_t {  // values of FrDrawElement::kind
    kCtlScrollPaintForwardArrow = 1,
    kCtlScrollPaintBackArrow = 2,
    kCtlScrollPaintTrack = 3,
    kCtlScrollPaintThumb = 4,
};

struct CtlScrollSpan {
    int32_t first, last;
};
constexpr CtlMessage<uint32_t()> CtlScrollGetPressedPart{65};
constexpr CtlMessage<uint32_t()> CtlScrollGetPage{66};  // how much can be seen at once
constexpr CtlMessage<int32_t()> CtlScrollGetPosition{67};
constexpr CtlMessage<CtlScrollSpan()> CtlScrollGetRange{68};
constexpr CtlMessage<void(int32_t)> CtlScrollBy{69};  // scrolls smoothly
// Scrolls until the span is in view. Unlike in a range, `last` is the position after the end of the span.
constexpr CtlMessage<void(CtlScrollSpan)> CtlScrollShow{70};
constexpr CtlMessage<void(uint32_t)> CtlScrollSetPage{71};
constexpr CtlMessage<void(int32_t)> CtlScrollSetPosition{72};
constexpr CtlMessage<void(CtlScrollSpan)> CtlScrollSetRange{73};
bool CtlScrollCanScroll(HFrame bar);  // whether there is more than can be seen at once

// Messages that a skin can answer.
struct CtlScrollSize {
    float thickness, arrowLength;  // 0: the usual size
};
constexpr CtlMessage<CtlScrollSize()> CtlScrollGetSize{64};
