// Dragging and dropping (FrMouse.h).
#include "Engine/Frame/FrPointer.h"

namespace {

struct Drag {
    HFrame source = 0;
    uint32_t button = 0;
    uint32_t flags = 0;
    uint32_t value = 0;
    const void* payload = nullptr;
    std::vector<std::byte> copy;  // owns the payload, if it was copied
};
Drag s_drag;
HFrame s_target = 0;    // the frame under the pointer, if it takes drops
uint32_t s_result = 0;  // the target's answer to kFrQueryDrop; nonzero: the target accepts the drop

void Send(HFrame frame, uint32_t code, const Drag& drag, const EvtMouse& event) {
    FrameRecord* record = IFrameFind(frame);
    if (!record) return;
    const Vec2 point = IFrameMouseMapPoint(*record, event);
    const FrameDragMsg msg = {point.x,
                              point.y,
                              drag.value,
                              drag.payload,
                              &s_result,
                              event.modifiers,
                              (event.flags & kOsInputDoubleClick) != 0};
    IFrameMsgSend(*record, code, &msg);
}

void SetDropTarget(HFrame frame) {
    if (frame != s_target) IFrameMoveMark(s_target, frame, kFrIsDropTarget, kFrDropOver);  // sets s_target, too
}

void AskTarget(const EvtMouse& event) {
    s_result = 0;
    Send(s_target, kFrQueryDrop, s_drag, event);
}

// Ends the drag, and cleans up unless the frame that gets kFrDragEnd has begun the next one.
void End(const EvtMouse& event) {
    const Drag drag = std::exchange(s_drag, {});
    Send(drag.source, kFrDragEnd, drag, event);
    IFrameMouseInvalidate();
    if (IFrameDragIsOn()) return;
    FrameCursorDetach();
    SetDropTarget(0);
}

}  // namespace

bool IFrameDragIsOn() { return s_drag.source != 0; }

void IFrameDragMouseMoved(const EvtMouse& event) {
    const FrHit hit = IFrameMouseHitTest(event, kFrTakesDrops);
    IFrameTipHover(hit.frame);
    SetDropTarget(FrameIsValid(hit.frame) && FrameIsEnabledInTree(hit.frame) ? hit.frame : 0);
    AskTarget(event);
    Send(s_drag.source, kFrDragMove, s_drag, event);
}

bool IFrameDragTryEnd(const EvtMouse& event, bool isPress) {
    const bool isPressedAgain = isPress && event.button == int32_t(s_drag.button);
    const bool isHeld = event.heldButtons >> s_drag.button & 1;
    const bool isOver = s_drag.flags & kFrDragUntilPress ? isPressedAgain : !isHeld;
    if (!isOver) return false;
    IFrameMouseRefresh();  // a window may have opened above the target since the last step
    const HFrame target = s_target;
    AskTarget(event);  // while the target answers, it may end the drag or be destroyed
    if (s_result && s_target == target) Send(target, kFrDrop, s_drag, event);
    if (IFrameDragIsOn()) End(event);  // the target may have ended the drag already
    return true;
}

void IFrameDragForgetTarget(HFrame target) {
    if (s_target == target) SetDropTarget(0);
}

void IFrameDragCancelFrom(HFrame source) {
    if (s_drag.source == source) FrameDragCancel();
}

void IFrameMouseCancelDragWithin(FrameRecord& frame) {
    if (FrameIsValid(s_drag.source) && FrameContains(frame.handle, s_drag.source)) FrameDragCancel();
}

void FrameDragBegin(HFrame frame, uint32_t button, uint32_t flags, uint32_t value, const void* payload, uint32_t size) {
    EdCheck(FrameIsValid(frame));
    FrameDragCancel();
    s_drag = {frame, button, flags, value, payload};
    if (size) {
        auto* bytes = static_cast<const std::byte*>(payload);
        s_drag.copy.assign(bytes, bytes + size);
        s_drag.payload = s_drag.copy.data();
    }
    // During the drag, the source counts as the frame under the pointer, wherever the pointer moves.
    if (FrameGetMouseOver() != frame) IFrameMouseSetOver(frame);
    IFrameMouseSendMove(IFrameMouseGetLastMove());
}

void FrameDragCancel() {
    if (!IFrameDragIsOn()) return;
    s_result = 0;
    End(IFrameMouseGetLastMove());
}
