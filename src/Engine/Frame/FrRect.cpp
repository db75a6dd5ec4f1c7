// Computes the rectangles of frames from their placements, before each picture is drawn (FrApi.h).
#include <algorithm>
#include <cmath>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrLayout.h"

namespace {

List<FrameRecord, &FrameRecord::layoutQueue> s_queue;

// The rules are the same for x and y: a frame that is anchored to a side of its parent keeps its distance to that side.
// "Near" stands for left or bottom, "far" for right or top.
struct Axis {
    bool keepsNear, keepsFar;  // whether the frame is anchored to these sides
    float& near;               // distances, as FramePlacement explains them
    float& far;
};
Axis AxisX(FramePlacement& p) {
    return {bool(p.flags & kFrAnchorLeft), bool(p.flags & kFrAnchorRight), p.left, p.right};
}
Axis AxisY(FramePlacement& p) {
    return {bool(p.flags & kFrAnchorBottom), bool(p.flags & kFrAnchorTop), p.bottom, p.top};
}

struct Span {
    float start, end;
};
Span GetSpan(const Axis& axis, float parent) {
    Span span;
    if (axis.keepsNear && axis.keepsFar)
        span = {axis.near, std::max(axis.near, parent - axis.far)};
    else if (axis.keepsNear)
        span = {axis.near, axis.far};
    else if (axis.keepsFar)
        span = {parent - axis.near, parent - axis.far};
    else
        span = {parent / 2 - axis.near, parent / 2 + axis.far};
    return {std::min(span.start, span.end), span.end};
}
void SetSpan(const Axis& axis, float parent, Span span) {
    axis.near = axis.keepsNear ? span.start : axis.keepsFar ? parent - span.start : parent / 2 - span.start;
    axis.far = axis.keepsFar ? parent - span.end : axis.keepsNear ? span.end : span.end - parent / 2;
}
void SetLength(const Axis& axis, float length) {
    if (length < 0) length = 1;                   // not 0, which stands for the preferred size
    if (axis.keepsNear && axis.keepsFar) return;  // the parent's size decides
    if (axis.keepsNear) {
        axis.far = axis.near + length;
    } else if (axis.keepsFar) {
        axis.near = axis.far + length;
    } else {
        const float shift = (axis.far - axis.near) / 2;  // from the parent's middle to the frame's
        axis.near = length / 2 - shift;
        axis.far = length / 2 + shift;
    }
}

Vec2 GetParentSize(const FrameRecord& frame) {
    return frame.parent ? Vec2{frame.parent->client.Width(), frame.parent->client.Height()} : Vec2{};
}

Vec2 GetParentCorner(const FrameRecord& frame) {
    if (!frame.parent) return {};
    const FrRect parent = IRectGetClient(*frame.parent);
    return {parent.x0, parent.y0};
}

FrRect GetPlacedRect(const FrameRecord& frame) {
    FramePlacement placement = frame.placement;  // a copy, because an Axis could change it
    const Vec2 parent = GetParentSize(frame);
    Span x = GetSpan(AxisX(placement), parent.x), y = GetSpan(AxisY(placement), parent.y);
    return {x.start, y.start, x.end, y.end};
}

FrPoint Round(Vec2 v) { return {int32_t(std::lrint(v.x)), int32_t(std::lrint(v.y))}; }

void TakeWhereZero(Vec2& size, Vec2 other) {
    if (!size.x) size.x = other.x;
    if (!size.y) size.y = other.y;
}

// The size that was set for the frame, or that its parent's form gives it. 0: the frame determines its width or height
// itself.
Vec2 GetGivenSize(const FrameRecord& frame) {
    const FrRect placed = GetPlacedRect(frame);
    Vec2 size = {placed.Width(), placed.Height()};
    if (size.x && size.y) return size;
    FrPoint formSize = FrParentFormGetSize(frame.handle, Round(GetParentSize(frame)));
    TakeWhereZero(size, {float(formSize.x), float(formSize.y)});
    return size;
}

Vec2 GetPosition(const FrameRecord& frame, Vec2 size) {
    const Vec2 parentSize = GetParentSize(frame);
    if (!(frame.placement.flags & kFrPlacedByForm)) {
        const FrRect placed = GetPlacedRect(frame);
        const bool growsDown = frame.placement.flags & kFrAnchorTop && !placed.Height();
        return {placed.x0, growsDown ? placed.y0 - size.y : placed.y0};
    }
    if (!FrFormPlacesFrame(frame.handle)) {
        if (frame.nameKey.nameHash && FrFormPlacesChildrenOf(frame.parent->handle) && FrameIsVisible(frame.handle))
            LogPrintf(kLogProblem, "Frame: Child %d of %d has no place in its form", frame.childId,
                      frame.parent->childId);
        return {};
    }
    const FrRect parent = IRectGetClient(*frame.parent);
    FrPoint place = FrParentFormGetPlace(frame.handle, Round({parent.x0, IFrameGetScreen().y1 - parent.y1}),
                                         Round(parentSize), Round(size));
    return {float(place.x), parentSize.y - float(place.y) - size.y};
}

Span KeepOnScreen(Span span, float screen) {
    float shift = span.start < 0 ? -span.start : span.end > screen ? screen - span.end : 0;
    return {std::max(span.start + shift, 0.0f), std::min(span.end + shift, screen)};
}

// Sends messages, so the frame may be destroyed afterwards.
FrRect ComputePlace(FrameRecord& frame) {
    const FrRect screen = IFrameGetScreen();
    if (!frame.parent) return screen;
    if (frame.style & kFrFillsParent) return IRectGetClient(*frame.parent);

    const HFrame handle = frame.handle;
    Vec2 size = GetGivenSize(frame);
    if (!size.x || !size.y) {
        Vec2 available = size;
        TakeWhereZero(available, {screen.x1, screen.y1});
        const Vec2 wanted = FrameMeasure(handle, available);
        if (!FrameIsValid(handle)) return {};
        TakeWhereZero(size, wanted);
    }
    const Vec2 least = FrameGetMinSize(handle);
    size = {std::max(size.x, least.x), std::max(size.y, least.y)};

    Vec2 corner;
    if (frame.HasTopLevelStyle() && frame.style & kFrModal) {
        corner = {screen.x1 / 2 - size.x / 2, screen.y1 / 2 - size.y / 2};
    } else {
        corner = GetParentCorner(frame) + frame.parent->scrollOffset + GetPosition(frame, size);
    }
    return {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}
FrRect ComputeTarget(FrameRecord& frame) {
    const bool isTopLevel = frame.HasTopLevelStyle();
    const FrRect place = ComputePlace(frame);
    if (!isTopLevel) return place;
    const FrRect screen = IFrameGetScreen();
    const Span x = KeepOnScreen({place.x0, place.x1}, screen.x1);
    const Span y = KeepOnScreen({place.y0, place.y1}, screen.y1);
    return {x.start, y.start, x.end, y.end};
}

// Tiny differences don't count, so that frames that stay in place aren't updated.
bool Differs(float a, float b) { return std::abs(a - b) >= 0.1f; }
bool Differs(const FrRect& a, const FrRect& b) {
    return Differs(a.x0, b.x0) || Differs(a.y0, b.y0) || Differs(a.x1, b.x1) || Differs(a.y1, b.y1);
}
bool SizeDiffers(const FrRect& a, const FrRect& b) {
    return Differs(a.Width(), b.Width()) || Differs(a.Height(), b.Height());
}

// Replaces a negative width or height by 0.
FrRect WithoutNegativeSize(const FrRect& r) { return {std::min(r.x0, r.x1), std::min(r.y0, r.y1), r.x1, r.y1}; }

FrRect Intersect(const FrRect& a, const FrRect& b) {
    return WithoutNegativeSize(
        {std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)});
}

FrRect ComputeClip(const FrameRecord& frame) {
    const FrRect screen = IFrameGetScreen();
    if (!frame.parent) return screen;
    const FrRect& inherited = frame.HasTopLevelStyle() ? screen : frame.parent->clip;
    if (frame.style & kFrView || frame.state & kFrHasOffset) return Intersect(inherited, frame.client);
    return inherited;
}

void QueueChildren(const FrameRecord& frame) {
    for (FrameRecord* child : frame.children) IRectQueue(*child);
}

FrRect Move(const FrRect& r, Vec2 by) { return {r.x0 + by.x, r.y0 + by.y, r.x1 + by.x, r.y1 + by.y}; }

// How far the parent has moved since the frame's rectangles were computed.
Vec2 GetParentMovement(const FrameRecord& frame) { return GetParentCorner(frame) - frame.lastParentCorner; }

FrRect GetOuterInParent(const FrameRecord& frame) { return Move(frame.outer, -frame.lastParentCorner); }

// Finds the children that may be, at least in part, between `bottom` and `top`.
std::span<const FrChildExtent> FindChildren(FrameRecord& frame, float bottom, float top) {
    std::vector<FrChildExtent>& extents = frame.childExtents;
    if (extents.empty()) {
        for (FrameRecord* child : frame.children) {
            const FrRect outer = GetOuterInParent(*child);
            extents.push_back({outer.y0, outer.y1, child});
        }
        std::ranges::sort(extents, {}, &FrChildExtent::bottom);
        for (size_t i = 1; i < extents.size(); ++i) extents[i].top = std::max(extents[i].top, extents[i - 1].top);
    }
    const auto first = std::ranges::upper_bound(extents, bottom, {}, &FrChildExtent::top);
    return {first, std::ranges::lower_bound(first, extents.end(), top, {}, &FrChildExtent::bottom)};
}

// Updates the children of a frame that has moved, but is otherwise unchanged. Queues only children that are or were in
// sight; in a long list that scrolls, these are just a few.
void QueueChildrenInSight(FrameRecord& frame) {
    for (FrameRecord* child : frame.childrenInSight) IRectQueue(*child);
    if (frame.childrenInSight.size() == frame.stack.size()) return;
    const FrRect clip = IRectGetClientClip(frame);
    for (const FrChildExtent& extent : FindChildren(frame, clip.y0 - frame.client.y0, clip.y1 - frame.client.y0))
        if (extent.child->state & kFrIsClippedOut) IRectQueue(*extent.child);
}

// Top-level frames follow their parent, even while the parent is out of sight.
void QueueTopLevelsLeftBehind() {
    for (FrameRecord* frame : IFrameListTopLevelsBackToFront()) {
        const Vec2 movement = GetParentMovement(*frame);
        if (frame->parent->state & kFrIsPlaced && Vec2Dot(movement, movement) > 0) IRectQueue(*frame);
    }
}

// Sends messages, so the frame may be destroyed afterwards.
void Apply(FrameRecord& frame, const FrRect& target) {
    const HFrame handle = frame.handle;
    const bool moved = Differs(target, frame.outer);
    const bool resized = moved && SizeDiffers(target, frame.outer);
    const FrRect before = GetOuterInParent(frame);
    if (moved) frame.outer = target;
    frame.lastParentCorner = GetParentCorner(frame);
    if (frame.parent && Differs(GetOuterInParent(frame), before)) frame.parent->childExtents.clear();

    const FrRect seen = Intersect(frame.outer, IRectGetParentClip(frame));
    IFrameSetState(frame, kFrIsClippedOut, !(seen.Width() > 0 && seen.Height() > 0));
    if (!FrameIsValid(handle)) return;

    const FrInsets insets = FrameGetInsets(handle);
    if (!FrameIsValid(handle)) return;
    const FrRect& o = frame.outer;
    const FrRect client =
        WithoutNegativeSize({o.x0 + insets.left, o.y0 + insets.bottom, o.x1 - insets.right, o.y1 - insets.top});
    const bool clientMoved = Differs(client, frame.client);
    const bool clientResized = clientMoved && SizeDiffers(client, frame.client);
    if (clientMoved) frame.client = client;
    const FrRect clip = ComputeClip(frame);
    const bool clipMoved = Differs(clip, frame.clip);
    frame.clip = clip;

    if (resized || clientResized)
        IFrameContentInvalidate(frame);
    else
        IFrameContentUpdateView(frame);
    if (clipMoved) IFrameCacheDropCommands();
    if (clientResized || clipMoved)
        QueueChildren(frame);
    else if (clientMoved)
        QueueChildrenInSight(frame);
    if (clientResized || frame.state & kFrNeedsArranging) {
        IFrameSetState(frame, kFrNeedsArranging, false);
        const FrArrange arrange = {frame.client.Width(), frame.client.Height(), IRectGetOuterInOwnClient(frame)};
        IFrameMsgSend(frame, kFrArrange, &arrange);
        if (!FrameIsValid(handle)) return;
    }
    const bool hasNewPlace = moved || !(frame.state & kFrIsPlaced);
    if (!hasNewPlace || !frame.parent) return;
    const Vec2 parentSize = GetParentSize(frame);
    const FrRect outer = GetOuterInParent(frame);
    const FrPlaced placed = {outer.x0, outer.y0, outer.Width(), outer.Height(), parentSize.x, parentSize.y};
    IFrameMsgSend(frame, kFrPlaced, &placed);
}

// Sends messages, so the frame may be destroyed afterwards.
void Place(FrameRecord& frame) {
    // Skip a frame whose parent has no place yet: when the parent gets its place, it queues its children again.
    if (frame.parent && !(frame.parent->state & kFrIsPlaced)) return;
    // Ancestors that are in the queue come first, because this frame's place depends on theirs.
    for (const FrameRecord* around = frame.parent; around; around = around->parent)
        if (around->layoutQueue.IsLinked()) return IRectQueue(frame);
    const HFrame handle = frame.handle;
    const FrRect target = ComputeTarget(frame);
    if (!FrameIsValid(handle)) return;
    Apply(frame, target);
    if (!FrameIsValid(handle)) return;
    FrCellsArrange(handle, {frame.client.Width(), frame.client.Height()});
    if (FrameIsValid(handle)) IFrameSetState(frame, kFrIsPlaced, true);
}

void Reset(FrameRecord& frame) {
    frame.state &= ~kFrIsPlaced;
    frame.outer = frame.client = frame.clip = {};
    frame.lastParentCorner = {};
    frame.childExtents.clear();
    IRectQueue(frame);
    for (FrameRecord* child : frame.children) Reset(*child);
}

FrameRecord& QueueRecord(HFrame frame) {
    FrameRecord& record = IFrameGetRecord(frame);
    IRectQueue(record);
    return record;
}

void SetPlacement(FrameRecord& frame, Vec2 position, Vec2 size, uint32_t anchors) {
    if (!frame.parent) return;
    frame.placement.flags = anchors;
    const Vec2 parent = GetParentSize(frame);
    SetSpan(AxisX(frame.placement), parent.x, {position.x, position.x + size.x});
    SetSpan(AxisY(frame.placement), parent.y, {position.y, position.y + size.y});
    IRectQueue(frame);
}

void SetLimit(HFrame frame, Vec2 FrameRecord::*limit, Vec2 size) {
    FrameRecord& record = IFrameGetRecord(frame);
    if (Assign(record.*limit, size)) IRectQueue(record);
}

}  // namespace

void IRectQueue(FrameRecord& frame) { s_queue.InsertLast(&frame); }
void FrQueueToBePlaced(HFrame frame) { QueueRecord(frame); }

void IRectLayoutRun() {
    while (!s_queue.IsEmpty()) {
        while (FrameRecord* frame = s_queue.First()) {
            frame->layoutQueue.Unlink();
            Place(*frame);
        }
        QueueTopLevelsLeftBehind();
    }
}

void IRectResetAll() { Reset(IFrameGetRoot()); }

void IRectMoveFromTop(FrameRecord& frame, Vec2 position) {
    const FrRect placed = GetPlacedRect(frame);
    // The anchors make both the bottom and the top a distance from the parent's top.
    frame.placement = {kFrAnchorLeft | kFrAnchorTop, position.x, position.y + placed.Height(),
                       position.x + placed.Width(), position.y};
    IRectQueue(frame);
}

void IRectAffectParent(HFrame parent, uint32_t childStyle) {
    if (childStyle & kFrSizesParent) FrameInvalidate(parent);
    if (childStyle & kFrArrangedByParent && FrameIsValid(parent)) FrameInvalidateLayout(parent);
}

FrRect IRectGetOuter(const FrameRecord& frame) { return Move(frame.outer, GetParentMovement(frame)); }
FrRect IRectGetClient(const FrameRecord& frame) { return Move(frame.client, GetParentMovement(frame)); }

FrRect IRectGetOuterInOwnClient(const FrameRecord& frame) {
    const FrRect& o = frame.outer;
    const float x = frame.client.x0, y = frame.client.y0;
    return {o.x0 - x, o.y0 - y, o.x1 - x, o.y1 - y};
}

void FrameSetRectAnchored(HFrame frame, Vec2 position, Vec2 size, uint32_t anchors) {
    SetPlacement(IFrameGetRecord(frame), position, size, anchors);
}

void FrameSetRect(HFrame frame, Vec2 position, Vec2 size) {
    SetPlacement(IFrameGetRecord(frame), position, size, kFrAnchorLeft | kFrAnchorBottom);
}

void FrameMove(HFrame frame, Vec2 position) {
    FrameRecord& record = IFrameGetRecord(frame);
    const FrRect placed = GetPlacedRect(record);
    SetPlacement(record, position, {placed.Width(), placed.Height()}, kFrAnchorLeft | kFrAnchorBottom);
}

void FrameSetWidth(HFrame frame, float width) { SetLength(AxisX(QueueRecord(frame).placement), width); }
void FrameSetHeight(HFrame frame, float height) { SetLength(AxisY(QueueRecord(frame).placement), height); }

void FrameSetSize(HFrame frame, Vec2 size) {
    FrameSetWidth(frame, size.x);
    FrameSetHeight(frame, size.y);
}

void FrameSetPlacementRecord(HFrame frame, const FramePlacement& placement) {
    QueueRecord(frame).placement = placement;
}
FramePlacement FrameGetPlacementRecord(HFrame frame) { return IFrameGetRecord(frame).placement; }

void FrameSetMinSize(HFrame frame, uint32_t width, uint32_t height) {
    SetLimit(frame, &FrameRecord::minSize, {float(width), float(height)});
}
void FrameSetMaxSize(HFrame frame, uint32_t width, uint32_t height) {
    SetLimit(frame, &FrameRecord::maxSize, {float(width), float(height)});
}

Vec2 FrameGetMinSize(HFrame frame) {
    Vec2 size = IFrameGetRecord(frame).minSize;
    if (size.x && size.y) return size;
    const FrPoint formSize = FrParentFormGetMinSize(frame);
    TakeWhereZero(size, {float(formSize.x), float(formSize.y)});
    return size;
}

void FrameSetScrollOffset(HFrame frame, Vec2 offset) {
    FrameRecord& record = IFrameGetRecord(frame);
    offset = {std::nearbyint(offset.x), std::nearbyint(offset.y)};
    const bool isFirst = !(record.state & kFrHasOffset);
    if (!isFirst && offset == record.scrollOffset) return;
    record.scrollOffset = offset;
    if (isFirst) {
        IFrameSetState(record, kFrHasOffset, true);
        IRectQueue(record);  // from now on, it clips its children
    }
    QueueChildren(record);
}

FramePlace FrameGetPlacement(HFrame frame) {
    const FrameRecord& record = IFrameGetRecordOrRoot(frame);
    const FrRect outer = GetOuterInParent(record);
    const Vec2 size = {outer.Width(), outer.Height()};
    if (!record.parent) return {{}, size, {IFrameGetScreen().x1, IFrameGetScreen().y1}, record.placement.flags};
    return {{outer.x0, outer.y0}, size, GetParentSize(record), record.placement.flags};
}

FrRect FrameGetRectAfterNextLayout(HFrame child) {
    FrameRecord& record = IFrameGetRecord(child);
    const Vec2 corner = GetParentCorner(record);
    return Move(ComputeTarget(record), -corner);
}

Vec2 FrameMeasure(HFrame frame, Vec2 available) {
    FrameRecord& record = IFrameGetRecord(frame);
    const Vec2 least = FrameGetMinSize(frame);
    const FrInsets insets = FrameGetInsets(frame);
    if (!FrameIsValid(frame)) return {};
    const Vec2 border = {insets.left + insets.right, insets.bottom + insets.top};
    auto getRoom = [](float availableLength, float leastLength, float borderLength) {
        constexpr float kNoLimit = 100000;
        const float outer = availableLength > 0 ? std::max(availableLength, leastLength) : kNoLimit;
        return std::max(0.0f, outer - borderLength);
    };
    const Vec2 room = {getRoom(available.x, least.x, border.x), getRoom(available.y, least.y, border.y)};
    Vec2 wanted = {};
    const FrMeasure measure = {room.x, room.y, &wanted};
    IFrameMsgSend(record, kFrMeasure, &measure);
    if (!FrameIsValid(frame)) return {};
    if (!wanted.x || !wanted.y) {
        const FrPoint design = FrFormGetDesignSize(frame);
        TakeWhereZero(wanted, {std::min(float(design.x), room.x), std::min(float(design.y), room.y)});
    }
    if (!wanted.x || !wanted.y) TakeWhereZero(wanted, FrCellsMeasure(frame, room));
    return wanted + border;
}

FrInsets FrameGetInsets(HFrame frame) {
    FrInsets insets = {};
    IFrameMsgSend(IFrameGetRecord(frame), kFrQueryInsets, nullptr, &insets);
    return insets;
}

FrRect FrameGetClipRect(HFrame frame) { return IFrameGetRecord(frame).clip; }

void FrameInvalidate(HFrame frame) {
    FrameRecord& record = IFrameGetRecord(frame);
    if (record.parent) {
        IRectAffectParent(record.idKey.parent, record.style);
        if (FrameIsValid(frame)) IFrameNotify(record, kFrNotifySize);
        if (!FrameIsValid(frame)) return;
    }
    const Vec2 given = GetGivenSize(record);
    if (!given.x || !given.y) IRectQueue(record);
}

void FrameInvalidateLayout(HFrame frame) {
    FrameRecord& record = QueueRecord(frame);
    IFrameSetState(record, kFrNeedsArranging, true);
}
