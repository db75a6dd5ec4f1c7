// What following the mouse and dragging ask of each other.
#pragma once

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMouse.h"

struct FrHit {
    HFrame frame = 0;
    uint32_t part = kFrPartNone;
};
FrHit IFrameMouseHitTest(const EvtMouse& event, uint32_t mouseFlags);  // the topmost frame that takes all of these
Vec2 IFrameMouseMapPoint(const FrameRecord& frame, const EvtMouse& event);
void IFrameMouseSetOver(HFrame frame);
void IFrameMouseMoveStep(const EvtMouse& event);
const EvtMouse& IFrameMouseGetLast();

bool IFrameDragIsOn();
void IFrameDragMove(const EvtMouse& event);
bool IFrameDragTestEnd(const EvtMouse& event, bool isPress);  // true: this button ended it
void IFrameDragEndOf(HFrame frame);
void IFrameDragForget(HFrame frame);  // as a drop target
