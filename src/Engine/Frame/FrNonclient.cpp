// Moving, resizing and closing a frame by its caption and borders.
#include <algorithm>

#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMouse.h"

namespace {

HFrame s_target = 0;   // the frame under the mouse
FrMouseParts s_parts;  // the target's pressed part, and its part under the mouse

struct {
    Vec2 press{};       // where the button was pressed, in fractions of the screen
    Vec2 corner{};      // the frame's upper left corner, measured from its parent's
    Vec2 size{};        // 0: the frame determines this size itself
    bool isOn = false;  // the mouse has moved far enough for the drag to begin
} s_drag;

// Which edges of the frame move when a part is dragged.
bool MovesLeft(uint32_t part) { return part == kFrPartTopLeft || part == kFrPartBottomLeft || part == kFrPartLeft; }
bool MovesRight(uint32_t part) { return part == kFrPartTopRight || part == kFrPartBottomRight || part == kFrPartRight; }
bool MovesTop(uint32_t part) { return part == kFrPartTopLeft || part == kFrPartTopRight || part == kFrPartTop; }
bool MovesBottom(uint32_t part) {
    return part == kFrPartBottomLeft || part == kFrPartBottomRight || part == kFrPartBottom;
}
bool Resizes(uint32_t part) { return part >= kFrPartTopLeft && part <= kFrPartLeft; }

FrCursorIndex CursorOf(uint32_t part) {
    switch (part) {
        case kFrPartTopLeft:
        case kFrPartBottomRight: return kFrCursorSizeDown;
        case kFrPartTopRight:
        case kFrPartBottomLeft: return kFrCursorSizeUp;
        case kFrPartLeft:
        case kFrPartRight: return kFrCursorSizeX;
        case kFrPartTop:
        case kFrPartBottom: return kFrCursorSizeY;
        default: return kFrCursorArrow;
    }
}

void SetParts(FrMouseParts parts, uint32_t eventFlags) {
    const FrMouseParts old = std::exchange(s_parts, parts);
    uint32_t changed = 0;
    auto compare = [&](uint32_t before, uint32_t now) {
        if (before != now) changed |= FrPartBit(before) | FrPartBit(now);
    };
    compare(old.pressed, parts.pressed);
    compare(old.hovered, parts.hovered);
    if (!changed) return;
    FrameRecord* target = IFrameFind(s_target);
    if (!target) return;
    const FrPartStateChanged data = {(eventFlags & kOsInputDoubleClick) != 0, changed, parts.pressed, parts.hovered};
    IFrameMsgSend(*target, kFrPartChanged, &data);
}

// Notifies the frame when moving or resizing it begins and ends.
void SetDragging(bool on) {
    if (s_drag.isOn == on) return;
    s_drag.isOn = on;
    FrameRecord* target = IFrameFind(s_target);
    if (!target) return;
    const bool isMove = s_parts.pressed == kFrPartCaption;
    IFrameSetState(*target, isMove ? kFrIsMoving : kFrIsSizing, on);
    if (!FrameIsValid(s_target)) return;
    const uint32_t start = isMove ? kFrMoveStart : kFrSizeStart, end = isMove ? kFrMoveEnd : kFrSizeEnd;
    IFrameMsgSend(*target, on ? start : end);
}

// Finds how far the mouse has moved since the press, with y upwards. Returns false until the drag can begin.
bool FindDelta(Vec2 pointer, Vec2& delta) {
    constexpr float kLeast = 4;  // in frame units
    const FrRect screen = IFrameGetScreen();
    delta = (pointer - s_drag.press) * Vec2{screen.x1, screen.y1};
    return s_drag.isOn || Vec2Dot(delta, delta) > kLeast * kLeast;
}

// Limits a width or height while the player changes it. If `start` is 0, the frame determines this size itself, and the
// result is 0, too.
float Limit(float size, float start, float least, float most) {
    constexpr float kSmallest = 10;
    if (!start) return 0;
    size = std::max({size, kSmallest, least});
    return most ? std::min(size, most) : size;
}

void Drag(Vec2 pointer, uint32_t part) {
    Vec2 delta;
    if (!FindDelta(pointer, delta)) return;
    Vec2 corner = s_drag.corner, size = s_drag.size;
    if (part == kFrPartCaption) {
        corner = {corner.x + delta.x, corner.y - delta.y};
    } else {
        const Vec2 least = FrameGetMinSize(s_target), most = IFrameGetRecord(s_target).maxSize;
        const float addedWidth = MovesLeft(part) ? -delta.x : MovesRight(part) ? delta.x : 0;
        const float addedHeight = MovesTop(part) ? delta.y : MovesBottom(part) ? -delta.y : 0;
        size = {Limit(size.x + addedWidth, size.x, least.x, most.x),
                Limit(size.y + addedHeight, size.y, least.y, most.y)};
        if (MovesLeft(part)) corner.x -= size.x - s_drag.size.x;
        if (MovesTop(part)) corner.y -= size.y - s_drag.size.y;
    }
    SetDragging(true);
    FrameRecord* target = IFrameFind(s_target);
    if (!target) return;
    IRectMoveFromTop(*target, corner);
    if (part != kFrPartCaption) FrameSetSize(s_target, size);
}

}  // namespace

void IFrameNonclientSetTarget(HFrame frame) {
    SetDragging(false);
    SetParts({}, 0);
    s_target = frame;
}

FrMouseParts IFrameNonclientGetState(const FrameRecord& frame) {
    return frame.handle == s_target ? s_parts : FrMouseParts{};
}

void IFrameNonclientPress(const EvtMouse& event, uint32_t part) {
    const FrameRecord* target = IFrameFind(s_target);
    if (!target || !target->parent || event.heldButtons != kEvtLeftHeld) return;
    if (!Resizes(part) && part != kFrPartCaption && part != kFrPartClose) return;
    const FrRect &outer = target->outer, &parent = target->parent->client;
    const FramePlacement& placement = target->placement;
    s_drag = {{event.x, event.y}, {outer.x0 - parent.x0, parent.y1 - outer.y1}, {outer.Width(), outer.Height()}};
    // If the placement gives no width or height, the frame determines it itself. Dragging an edge in the other
    // direction leaves it that way. Equal distances from two opposite sides also count as no size.
    if ((part == kFrPartTop || part == kFrPartBottom) && placement.left == placement.right) s_drag.size.x = 0;
    if ((part == kFrPartLeft || part == kFrPartRight) && placement.bottom == placement.top) s_drag.size.y = 0;
    IFrameCursorSetDefault(CursorOf(part));
    SetParts({part, part}, event.flags);
}

void IFrameNonclientMouseMoved(const EvtMouse& event, uint32_t part) {
    const uint32_t pressed = s_parts.pressed;
    if (Resizes(pressed) || pressed == kFrPartCaption) {
        Drag({std::clamp(event.x, 0.0f, 1.0f), std::clamp(event.y, 0.0f, 1.0f)}, pressed);
        SetParts({pressed, pressed}, event.flags);
        return;
    }
    if (!pressed) IFrameCursorSetDefault(CursorOf(part));
    SetParts({pressed, part}, event.flags);
}

void IFrameNonclientRelease(const EvtMouse& event, uint32_t part) {
    SetDragging(false);
    const bool wantsToClose = s_parts.pressed == kFrPartClose && part == kFrPartClose;
    const bool isClosed = wantsToClose && FrameIsValid(s_target) && FrameClose(s_target);
    if (isClosed) return;
    IFrameCursorSetDefault(CursorOf(part));
    SetParts({0, part}, event.flags);
}
