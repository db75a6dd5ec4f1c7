// What the modules for the mouse and for dragging call in each other.
#pragma once

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMouse.h"

struct FrHit {
    HFrame frame = 0;
    uint32_t part = kFrPartNone;
};
// Finds the topmost frame at the pointer that takes all events in `mouseFlags`.
FrHit IFrameMouseHitTest(const EvtMouse& event, uint32_t mouseFlags);
Vec2 IFrameMouseMapPoint(const FrameRecord& frame, const EvtMouse& event);  // as in FrameMouseMsg
void IFrameMouseSetOver(HFrame frame);
void IFrameMouseSendMove(const EvtMouse& event);  // finds the frames under the pointer, and sends them the move
EvtMouse IFrameMouseGetLastMove();                // the latest move, with the buttons that are held now

bool IFrameDragIsOn();
void IFrameDragMouseMoved(const EvtMouse& event);
bool IFrameDragTryEnd(const EvtMouse& event, bool isPress);  // true: the event ended the drag
void IFrameDragCancelFrom(HFrame source);                    // cancels a drag that began on this frame
void IFrameDragForgetTarget(HFrame target);                  // this frame is no longer a drop target
