// Scrolling views. A view shows one frame, its content, which may be larger: scroll bars come when they are needed. A
// header can stand above it.
//
//     const CtlViewChild list = {0, CtlFrameListProc};
//     HFrame view = FrameCreate(parent, kCtlViewHasBarRight, 7, CtlViewProc, UserWord(&list));
//     CtlFrameListAddItem(view, ...);
//
// A view stands in for its content: it hands on the messages of others, and the content's notifications from 6 on.
#pragma once

#include "Engine/Controls/CtlApi.h"

struct CtlViewChild {
    uint32_t style;
    FrameProc proc;
    UserWord createParam = 0;
};
FrameProcedure CtlViewProc;  // create parameter: a CtlViewChild*, or nothing

enum CtlViewStyle : uint32_t {       // it scrolls where it has a bar
    kCtlViewAlignsToBottom = 0x800,  // content that is smaller than the view; if not, to the top
    kCtlViewAlignsToRight = 0x1000,
    kCtlViewHasBarBelow = 0x2000,
    kCtlViewHasBarLeft = 0x4000,
    kCtlViewHasBarRight = 0x8000,
    kCtlViewHasBarAbove = 0x10000,
    kCtlViewKeepsBars = 0x20000,  // also when all can be seen
};

struct CtlViewScroll {  // all 0: there is no bar
    int32_t page, first, last, position;
};
struct CtlViewExtent {
    Vec2 content;
    CtlViewScroll horz, vert;
};
struct CtlViewResize {
    CtlViewExtent before, now;
};
enum CtlViewNotify : uint32_t { kCtlViewResized = 0x7FFFFFFF };  // data: CtlViewResize; the content has another size

// Positions are frame units, from the content's left and top.
constexpr CtlMessage<void(bool)> CtlViewShowHeader{0x7FFFFFF3};
constexpr CtlMessage<void(int32_t)> CtlViewSetVertPos{0x7FFFFFF4};
constexpr CtlMessage<void(CtlViewChild)> CtlViewSetContent{0x7FFFFFF5};
constexpr CtlMessage<void(int32_t)> CtlViewSetStep{0x7FFFFFF6};  // of an arrow, and of the wheel
constexpr CtlMessage<void(int32_t)> CtlViewSetHorzPos{0x7FFFFFF7};
constexpr CtlMessage<void(CtlViewChild)> CtlViewSetHeader{0x7FFFFFF8};
constexpr CtlMessage<void(FrRect)> CtlViewEnsureVisible{0x7FFFFFF9};  // in the content's coordinates
constexpr CtlMessage<void(bool)> CtlViewShowScrollBars{0x7FFFFFFA};   // hidden ones keep their room
constexpr CtlMessage<CtlViewScroll()> CtlViewGetVertScrollState{0x7FFFFFFB};
constexpr CtlMessage<HFrame()> CtlViewGetContent{0x7FFFFFFC};
constexpr CtlMessage<CtlViewScroll()> CtlViewGetHorzScrollState{0x7FFFFFFE};
constexpr CtlMessage<HFrame()> CtlViewGetHeader{0x7FFFFFFF};

// What a skin can answer: the procedure that goes on top of each scroll bar.
constexpr CtlMessage<FrameProc()> CtlViewGetBarSkin{0x7FFFFFFD};
