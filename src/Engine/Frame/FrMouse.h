// The mouse in frames: which events they take, dragging and dropping, tooltips, and the cursor's picture.
//
// When a button is pressed on a frame, this frame gets the mouse messages until the button is released, wherever the
// pointer is by then. Its parent only gets kFrNotifyMouse for each press.
#pragma once

#include "Engine/Event/EvtInput.h"  // EvtOsIsButtonDown, and EvtOsCaptureMouse to look around
#include "Engine/Frame/FrTypes.h"

struct FrameMouseMsg {
    int32_t button;  // EvtMouseButton; in kFrMouseWheel: see WheelTurn
    bool isDoubleClick;
    float x, y;  // in the frame's client rectangle; with kFrView, from -1 to 1
    bool isInside;
    uint32_t heldButtons;  // EvtHeldButtons, only those that were pressed on this frame
    uint32_t modifiers;    // EvtModifiers

    // Only for kFrMouseWheel: 120 for each notch, positive away from the player.
    int32_t WheelTurn() const { return button; }
};

// Events that a frame doesn't take go to the frame below. By default, frames take the left button and hovering.
enum FrMouseFlags : uint32_t {
    kFrTakesLeft = 0x1,
    kFrTakesMiddle = 0x2,
    kFrTakesRight = 0x4,
    kFrTakesDrops = 0x8,
    kFrTakesHover = 0x10,  // mouse moves and tooltips; also lets the player move and resize the frame
    kFrTakesWheel = 0x20,
    kFrTakesAll = 0xFFFFFFFF,
};
void FrameSetMouseFlags(HFrame frame, uint32_t set, uint32_t clear);  // a flag in both masks is set
HFrame FrameIgnoreMouse(HFrame frame);  // all events go to the frames below; returns `frame`
HFrame FrameGetMouseOver();             // during a drag, this is the frame where the drag began
HFrame FrameFindUnderPointer();         // the topmost frame that takes hovering, also during a drag

// Dragging. The frame under the pointer is asked with kFrQueryDrop. If it accepts, it gets kFrDrop at the end.
struct FrameDragMsg {
    float x, y;      // as in FrameMouseMsg
    uint32_t value;  // says what kind of thing is dragged, and so what the payload is
    const void* payload;
    uint32_t* result;  // nonzero: the frame under the pointer accepts the drop
    uint32_t modifiers;
    bool isDoubleClick;
};
// kFrDragUntilPress: the drag ends when the button is pressed again, not when it is released.
enum FrDragFlags : uint32_t { kFrDragUntilPress = 1 };
// Size 0: the payload isn't copied.
void FrameDragBegin(HFrame frame, uint32_t button, uint32_t flags, uint32_t value, const void* payload, uint32_t size);
void FrameDragCancel();

// Tooltips: a frame with the procedure `proc`, shown while the pointer is on `frame` or on the tooltip itself.
// The procedure gets `data` as its creation parameter. Size 0: the data isn't copied.
void FrameSetTooltip(HFrame frame, uint32_t style, FrameProc proc, const void* data, uint32_t size);
void FrameClearTooltip(HFrame frame);
bool FrameHasTooltip(HFrame frame);
// FrameSetTooltipPlacement puts a corner of the tooltip on a corner of its owner. Without a side in one direction, the
// middle is used.
enum FrTipSides : uint32_t { kFrTipBottom = 1, kFrTipLeft = 2, kFrTipRight = 4, kFrTipTop = 8 };
void FrameSetTooltipPlacement(HFrame frame, uint32_t ownerSides = kFrTipRight | kFrTipTop,
                              uint32_t tipSides = kFrTipLeft | kFrTipBottom, Vec2 offset = {});
void FrameSuspendTooltips(bool areSuspended);  // use this while a frame that lets the mouse through covers all others

// Each frame can have its own cursor, which shows while the pointer is on the frame. Cursor pictures have 32 x 32
// pixels. Hot spots are measured from their upper left.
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
void FrameAddCursorImage(HFrame frame, const char16_t* imageName);  // draws this over the frame's current cursor
void FrameAddCursorTexture(HFrame frame, HGrTexture texture);
void FrameClearCursor(HFrame frame);
void FrameCursorShow(bool show);  // calls are counted: each false needs a true before the cursor is back

// Creates a frame that follows the pointer, such as the picture of a dragged item. It closes when the drag ends. The
// hot spot is measured from its lower left.
HFrame FrameCursorAttach(uint32_t style, FrameProc proc, UserWord createParam, Vec2 size, Vec2 hotSpot);
void FrameCursorDetach();
