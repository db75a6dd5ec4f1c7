// Scrolling views. A view shows one frame, its content, which may be larger than the view. Scroll bars appear when they
// are needed. There can be a header above the content.
//
//     const CtlViewChild list = {0, CtlFrameListProc};
//     HFrame view = FrameCreate(parent, kCtlViewHasBarRight, 7, CtlViewProc, UserWord(&list));
//     CtlFrameListAddItem(view, ...);
//
// Code that uses a view can treat it like its content: the view passes on messages to the content, and the content's
// own notifications (from code 6 on) to the parent.
#pragma once

#include "Engine/Controls/CtlApi.h"

struct CtlViewChild {
    uint32_t style;
    FrameProc proc;
    UserWord createParam = 0;
};
FrameProcedure CtlViewProc;  // creation parameter: a CtlViewChild*, or nothing

enum CtlViewStyle : uint32_t {       // a view scrolls only in directions for which it has a bar
    kCtlViewAlignsToBottom = 0x800,  // content that is smaller than the view is at the bottom, not at the top
    kCtlViewAlignsToRight = 0x1000,
    kCtlViewHasBarBelow = 0x2000,
    kCtlViewHasBarLeft = 0x4000,
    kCtlViewHasBarRight = 0x8000,
    kCtlViewHasBarAbove = 0x10000,
    kCtlViewKeepsBars = 0x20000,  // shows the bars even if all of the content can be seen
};

struct CtlViewScrollState {  // all 0: there is no bar
    int32_t page;            // how much can be seen at once
    int32_t first, last, position;
};
struct CtlViewExtent {
    Vec2 content;
    CtlViewScrollState horz, vert;
};
struct CtlViewResize {
    CtlViewExtent before, now;
};
enum CtlViewNotify : uint32_t { kCtlViewContentResized = 0x7FFFFFFF };  // data: CtlViewResize

// The codes are far above those of other controls, because the view passes on all other messages to its content.
// Positions are in frame units, from the content's left and top edges.
constexpr CtlMessage<void(bool)> CtlViewShowHeader{0x7FFFFFF3};
constexpr CtlMessage<void(int32_t)> CtlViewSetVertPos{0x7FFFFFF4};
constexpr CtlMessage<void(CtlViewChild)> CtlViewSetContent{0x7FFFFFF5};
constexpr CtlMessage<void(int32_t)> CtlViewSetStep{0x7FFFFFF6};  // how far an arrow or a notch of the wheel scrolls
constexpr CtlMessage<void(int32_t)> CtlViewSetHorzPos{0x7FFFFFF7};
constexpr CtlMessage<void(CtlViewChild)> CtlViewSetHeader{0x7FFFFFF8};
constexpr CtlMessage<void(FrRect)> CtlViewEnsureVisible{0x7FFFFFF9};  // in the content's coordinates
constexpr CtlMessage<void(bool)> CtlViewShowScrollBars{0x7FFFFFFA};   // hidden bars keep their space
constexpr CtlMessage<CtlViewScrollState()> CtlViewGetVertScrollState{0x7FFFFFFB};
constexpr CtlMessage<HFrame()> CtlViewGetContent{0x7FFFFFFC};
constexpr CtlMessage<CtlViewScrollState()> CtlViewGetHorzScrollState{0x7FFFFFFE};
constexpr CtlMessage<HFrame()> CtlViewGetHeader{0x7FFFFFFF};

// A skin can answer this with a procedure to put on top of each scroll bar.
constexpr CtlMessage<FrameProc()> CtlViewGetBarSkin{0x7FFFFFFD};
