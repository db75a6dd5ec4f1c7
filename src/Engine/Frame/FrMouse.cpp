#include "Engine/Frame/FrMouse.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Base/rtl/Pool.h"
#include "Engine/Frame/FrPointer.h"

namespace {

constexpr float kNowhere = std::numeric_limits<float>::infinity();
constexpr int32_t kFrameButtons = 3;  // a mouse's two extra buttons count as keys

EvtMouse s_last = {kEvtNoButton, 0, kNowhere, kNowhere};  // the latest move, with the buttons that are held now

bool s_isOutside = false;  // the pointer has left the window
bool s_isStale = false;    // another frame may be under the pointer by now
HFrame s_over = 0;         // the frame whose contents are under the pointer
HFrame s_target = 0;       // the frame that has any part under the pointer, such as a border
HFrame s_popup = 0;

Pool<FrCapture> s_pool;
List<FrCapture, &FrCapture::ofAll> s_captures;  // in the order of the presses

uint32_t ButtonBit(int32_t button) { return 1u << button; }

FrameMouseMsg MakeMsg(const FrameRecord& frame, const EvtMouse& event, bool isInside = true) {
    const Vec2 point = IFrameMouseMapPoint(frame, event);
    return {event.button,   (event.flags & kOsInputDoubleClick) != 0, point.x, point.y, isInside, frame.heldButtons,
            event.modifiers};
}

void Send(HFrame frame, uint32_t code, const EvtMouse& event, bool isInside = true) {
    FrameRecord* record = IFrameFind(frame);
    if (!record) return;
    const FrameMouseMsg msg = MakeMsg(*record, event, isInside);
    IFrameMsgSend(*record, code, &msg);
}

void Press(HFrame frame, const EvtMouse& event) {
    FrameRecord* record = IFrameFind(frame);
    if (!record) return;
    FrCapture* capture = s_pool.Alloc(uint32_t(event.button), record);
    s_captures.InsertLast(capture);
    record->captures.InsertLast(capture);
    record->heldButtons |= ButtonBit(event.button);
    FrameMouseMsg msg = MakeMsg(*record, event);
    IFrameMsgSend(*record, kFrMouseDown, &msg);
    if (FrameIsValid(frame)) IFrameNotify(*record, kFrNotifyMouse, &msg);
}

void Lift(FrCapture* capture, EvtMouse event, bool isInside) {
    FrameRecord& frame = *capture->frame;
    event.button = int32_t(capture->button);
    s_pool.Free(capture);
    frame.heldButtons &= ~ButtonBit(event.button);
    Send(frame.handle, kFrMouseUp, event, isInside);
}

FrCapture* FindCapture(int32_t button) {
    for (FrCapture* capture : s_captures)
        if (capture->button == uint32_t(button)) return capture;
    return nullptr;
}

// Lists the frames on which any of these buttons is held, each frame only once.
std::vector<HFrame> ListHolders(uint32_t buttons) {
    std::vector<HFrame> frames;
    for (FrCapture* capture : s_captures)
        if (buttons & ButtonBit(int32_t(capture->button)) && std::ranges::count(frames, capture->frame->handle) == 0)
            frames.push_back(capture->frame->handle);
    return frames;
}

void SetTarget(const FrHit& hit) {
    if (s_target != hit.frame) {
        s_target = hit.frame;
        IFrameNonclientSetTarget(hit.frame);
    }
    const HFrame over = hit.part == kFrPartClient && FrameIsValid(s_target) ? s_target : 0;
    if (over != s_over) IFrameMouseSetOver(over);
}

FrHit OnlyIfEnabled(const FrHit& hit) {
    return FrameIsValid(hit.frame) && FrameIsEnabledInTree(hit.frame) ? hit : FrHit{};
}

uint32_t PartOfTarget(const FrHit& hit) { return hit.frame == s_target ? hit.part : uint32_t(kFrPartNone); }

// Closes the popup when the player clicks elsewhere. Clicks on its parent, such as a drop-down list's button, don't
// count: the parent closes the popup itself, and would open it again if it were already closed.
void DestroyPopupBeside(HFrame pressed) {
    if (!s_popup || pressed == IFrameGetRecord(s_popup).idKey.parent) return;
    if (!FrameIsValid(pressed) || !FrameContains(s_popup, pressed)) FrameDestroy(s_popup);
}

void OnButtonDown(const EvtInfo&, const void* data) {
    const EvtMouse& event = *static_cast<const EvtMouse*>(data);
    s_last.heldButtons = event.heldButtons;
    if (event.button >= kFrameButtons)
        return IFrameKeyPress({OsKeyCode(kKeyMouse0 + event.button), 0, event.modifiers});
    if (IFrameDragIsOn() && IFrameDragTryEnd(event, true)) return;

    const FrHit hit = IFrameMouseHitTest(event, ButtonBit(event.button));
    if (hit.frame) FrameActivate(hit.frame);
    DestroyPopupBeside(hit.frame);
    const bool isOnlyButton = event.heldButtons == ButtonBit(event.button);
    if (isOnlyButton) SetTarget(OnlyIfEnabled(hit));
    Press(s_over, event);
    if (s_target) IFrameNonclientPress(event, hit.part);
}

void OnButtonUp(const EvtInfo&, const void* data) {
    const EvtMouse& event = *static_cast<const EvtMouse*>(data);
    s_last.heldButtons = event.heldButtons;
    if (event.button >= kFrameButtons) return IFrameKeyLift({OsKeyCode(kKeyMouse0 + event.button), 0, event.modifiers});
    if (IFrameDragIsOn()) IFrameDragTryEnd(event, false);  // the frames that got the press get the release, too

    const FrHit hit = IFrameMouseHitTest(event, ButtonBit(event.button));
    if (s_target) IFrameNonclientRelease(event, PartOfTarget(hit));
    while (FrCapture* capture = FindCapture(event.button)) Lift(capture, event, capture->frame->handle == hit.frame);
}

void OnMove(const EvtInfo&, const void* data) {
    const EvtMouse& event = *static_cast<const EvtMouse*>(data);
    IFrameCursorMoveFollower({event.x, event.y});
    s_last = event;
    s_isOutside = false;
    IFrameMouseSendMove(event);
}

void OnLook(const EvtInfo&, const void* data) {
    const EvtMouse& event = *static_cast<const EvtMouse*>(data);
    for (HFrame frame : ListHolders(event.heldButtons)) {
        FrameRecord* record = IFrameFind(frame);
        if (!record) continue;
        FrameMouseMsg msg = MakeMsg(*record, event);
        msg.x = event.x;
        msg.y = event.y;
        IFrameMsgSend(*record, kFrMouseLook, &msg);
    }
}

void OnWheel(const EvtInfo&, const void* data) {
    const EvtMouse& event = *static_cast<const EvtMouse*>(data);
    const FrHit hit = OnlyIfEnabled(IFrameMouseHitTest(event, kFrTakesWheel));
    Send(hit.frame, kFrMouseWheel, event);
}

void OnLeave(const EvtInfo&, const void*) {
    s_isOutside = true;
    if (s_over) IFrameMouseSetOver(0);
}

}  // namespace

std::span<const FrEventHandler> IFrameMouseGetHandlers() {
    static constexpr FrEventHandler kHandlers[] = {
        {EvtType::kMouseDown, OnButtonDown}, {EvtType::kMouseUp, OnButtonUp}, {EvtType::kMouseMove, OnMove},
        {EvtType::kMouseLook, OnLook},       {EvtType::kMouseWheel, OnWheel}, {EvtType::kMouseLeave, OnLeave},
    };
    return kHandlers;
}

// Asking a frame whether it is hit may change the order of the frames. So this gets the order again each time.
FrHit IFrameMouseHitTest(const EvtMouse& event, uint32_t mouseFlags) {
    if (std::isinf(event.x) || std::isinf(event.y)) return {};
    const FrRect screen = IFrameGetScreen();
    Vec2 point = {event.x * screen.x1, event.y * screen.y1};
    // In the top row of pixels, y is that of the screen's upper edge, where no frame is. So move the point just below
    // the edge.
    if (point.y == screen.y1) point.y = std::nextafter(point.y, 0.0f);
    for (size_t i = IFrameCacheGetOrder().size(); i--;) {
        const auto& order = IFrameCacheGetOrder();
        FrameRecord* frame = i < order.size() ? IFrameFind(order[i]) : nullptr;
        if (!frame || frame->state & kFrIsDestroying) continue;
        const HFrame handle = frame->handle;
        const bool isModal = frame->style & kFrModal;
        if ((frame->mouseFlags & mouseFlags) == mouseFlags)
            if (uint32_t part = IRectHitTest(*frame, point)) return {handle, part};
        if (isModal) break;
    }
    return {};
}

Vec2 IFrameMouseMapPoint(const FrameRecord& frame, const EvtMouse& event) {
    const FrRect screen = IFrameGetScreen();
    const FrRect client = IRectGetClient(frame);
    const Vec2 point = {event.x * screen.x1 - client.x0, event.y * screen.y1 - client.y0};
    if (!(frame.style & kFrView)) return point;
    return {2 * point.x / client.Width() - 1, 2 * point.y / client.Height() - 1};
}

void IFrameMouseSetOver(HFrame frame) {
    const HFrame old = s_over;
    IFrameMoveMark(s_over, frame, kFrIsMouseOver, kFrMouseOver);
    const FrChange change = {FrameIsValid(old) ? old : 0, s_over};
    FrameBroadcastCode(kFrMouseOverChanged, &change);
    IFrameCursorSelect(s_over);
}

void IFrameMouseSendMove(const EvtMouse& event) {
    s_isStale = false;
    if (IFrameDragIsOn()) return IFrameDragMouseMoved(event);
    const FrHit topmost = IFrameMouseHitTest(event, kFrTakesHover);
    IFrameTipHover(topmost.frame);  // disabled frames have tooltips, too
    const FrHit hit = OnlyIfEnabled(topmost);
    if (event.heldButtons) {
        for (HFrame frame : ListHolders(event.heldButtons)) Send(frame, kFrMouseMove, event, frame == hit.frame);
    } else {
        SetTarget(hit);
        Send(s_over, kFrMouseMove, event);
    }
    if (s_target) IFrameNonclientMouseMoved(event, PartOfTarget(hit));
}

EvtMouse IFrameMouseGetLastMove() { return s_last; }
void IFrameMouseInvalidate() { s_isStale = true; }

void IFrameMouseRefresh() {
    if (s_isStale && !s_isOutside) IFrameMouseSendMove(IFrameMouseGetLastMove());
}

// A new popup closes the open popup, unless the new one is inside the open one.
void IFrameMousePopupInitFromStyle(FrameRecord& frame) {
    if (!(frame.style & kFrPopup)) return;
    if (s_popup && !FrameContains(s_popup, frame.handle)) FrameDestroy(s_popup);
    s_popup = frame.handle;
}

void IFrameMouseOnFrameState(FrameRecord& frame, uint32_t oldState) {
    if (IFrameSeenChanged(oldState, frame.state)) s_isStale = true;
    const bool isNewlyDisabled = frame.state & ~oldState & kFrIsDisabled;
    if (isNewlyDisabled) IFrameMouseRelease(frame);
}

void IFrameMouseRelease(FrameRecord& frame) {
    const HFrame handle = frame.handle;
    const bool isDestroyed = frame.state & kFrIsDestroying;  // otherwise, the frame is disabled
    if (isDestroyed && s_popup == handle) {
        // The popup may have been opened inside another one, which is still open.
        FrameRecord* outer = frame.parent;
        while (outer && !(outer->style & kFrPopup)) outer = outer->parent;
        s_popup = outer ? outer->handle : 0;
    }
    while (FrameIsValid(handle) && !frame.captures.IsEmpty()) Lift(frame.captures.First(), s_last, false);
    IFrameDragCancelFrom(handle);
    IFrameDragForgetTarget(handle);
    if (s_over == handle) IFrameMouseSetOver(0);
    if (s_target == handle) {
        s_target = 0;
        IFrameNonclientSetTarget(0);
    }
    s_isStale = true;
}

bool IFrameMouseCancelDragOrPopup() {
    if (IFrameDragIsOn())
        FrameDragCancel();
    else if (s_popup)
        FrameDestroy(s_popup);
    else
        return false;
    return true;
}

void FrameSetMouseFlags(HFrame frame, uint32_t set, uint32_t clear) {
    FrameRecord& record = IFrameGetRecord(frame);
    record.mouseFlags = set | (record.mouseFlags & ~clear);
    s_isStale = true;
}

HFrame FrameIgnoreMouse(HFrame frame) {
    FrameSetMouseFlags(frame, 0, kFrTakesAll);
    return frame;
}

HFrame FrameGetMouseOver() { return s_over; }

HFrame FrameFindUnderPointer() { return IFrameMouseHitTest(s_last, kFrTakesHover).frame; }
