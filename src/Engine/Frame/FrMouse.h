// The mouse in frames: what they take of it, dragging and dropping, tooltips, and the cursor's picture.
//
// A frame gets the button that goes down on it until that button goes up, wherever the pointer is by then. Only the
// frame itself hears of it; its parent gets kFrNotifyMouse for each press.
#pragma once

#include "Engine/Event/EvtInput.h"  // EvtOsIsButtonDown, and EvtOsCaptureMouse to look around
#include "Engine/Frame/FrTypes.h"

struct FrameMouseMsg {
    int32_t button;  // 0 left, 1 middle, 2 right; kFrMouseWheel: 120 for each notch
    bool isDoubleClick;
    float x, y;  // in the frame's client rectangle; with kFrView, from -1 to 1
    bool isInside;
    uint32_t heldButtons;  // a bit for each that went down on this frame
    uint32_t modifiers;    // EvtModifiers
};

// What a frame doesn't take goes to the one below. At first it takes the left button and hovering.
enum FrMouseFlags : uint32_t {
    kFrTakesLeft = 0x1,
    kFrTakesMiddle = 0x2,
    kFrTakesRight = 0x4,
    kFrTakesDrops = 0x8,
    kFrTakesHover = 0x10,  // moves, tooltips, moving and sizing of the frame
    kFrTakesWheel = 0x20,
    kFrTakesAll = 0xFFFFFFFF,
};
void FrameSetMouseFlags(HFrame frame, uint32_t set, uint32_t clear);  // both: set
HFrame FrameGetMouseOver();

// Dragging. While it goes on, frames that take drops are asked, and the one that accepts gets it.
struct FrameDragMsg {
    float x, y;  // as in FrameMouseMsg
    uint32_t value;
    const void* payload;
    uint32_t* result;  // of the frame below the pointer
    uint32_t modifiers;
    bool isDoubleClick;
};
enum FrDragFlags : uint32_t { kFrDragUntilPress = 1 };  // it ends when the button goes down again, not up
// Size 0: the payload isn't copied.
void FrameDragBegin(HFrame frame, uint32_t button, uint32_t flags, uint32_t value, const void* payload, uint32_t size);
void FrameDragCancel();

// Tooltips: a frame of the given procedure that shows as long as the pointer rests on the owner, or on its tooltip.
// Size 0: the data isn't copied.
void FrameSetTooltip(HFrame frame, uint32_t style, FrameProc proc, const void* data, uint32_t size);
void FrameClearTooltip(HFrame frame);
bool FrameHasTooltip(HFrame frame);
// Which point of the tooltip lies on which of its owner. Without a side it is the middle.
enum FrTipSides : uint32_t { kFrTipBottom = 1, kFrTipLeft = 2, kFrTipRight = 4, kFrTipTop = 8 };
void FrameSetTooltipPlacement(HFrame frame, uint32_t ownerSides = kFrTipRight | kFrTipTop,
                              uint32_t tipSides = kFrTipLeft | kFrTipBottom, Vec2 offset = {});
void FrameSuspendTooltips(bool areSuspended);  // while a frame that doesn't take the mouse covers their owners

// The cursor shows the picture of the frame below it. Pictures are 32 x 32; the hot spot counts from the upper left.
enum FrCursorIndex : uint32_t {
    kFrCursorArrow = 0,
    kFrCursorLink = 1,
    kFrCursorSizeX = 2,
    kFrCursorSizeY = 3,
    kFrCursorSizeUp = 4,  // along the diagonal that rises to the right
    kFrCursorSizeDown = 5,
    kFrCursorCount = 6,
};
struct FrHotSpot {
    uint32_t x = 0;
    uint32_t y = 0;
};
void FrameCursorDefine(FrCursorIndex index, const char16_t* imageName, FrHotSpot hotSpot);
void FrameSetCursor(HFrame frame, FrCursorIndex index);
void FrameSetCursorImage(HFrame frame, const char16_t* imageName, FrHotSpot hotSpot);
void FrameAddCursorImage(HFrame frame, const char16_t* imageName);  // over the picture that it has
void FrameAddCursorTexture(HFrame frame, HGrTexture texture);
void FrameClearCursor(HFrame frame);
void FrameCursorShow(bool show);  // hidden as often as shown: it is seen

// A frame that follows the pointer, such as the picture of what is dragged. It goes when the drag ends. The hot spot
// counts from its lower left.
HFrame FrameCursorAttach(uint32_t style, FrameProc proc, UserWord createParam, Vec2 size, Vec2 hotSpot);
void FrameCursorDetach();
