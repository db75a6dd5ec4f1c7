// The tree of frames (FrApi.h), and the order of top-level frames.
#include <tuple>

#include "Base/rtl/Str.h"
#include "Engine/Frame/FrIntern.h"

namespace {

constexpr uint32_t kFirstBuckets = 8, kMostBuckets = 65536;  // the tables grow with the number of frames
// Oldest first, so the root is first.
Hash<FrameRecord, &FrameRecord::idNode, &FrameRecord::idKey> s_byId{kFirstBuckets, kMostBuckets};
Hash<FrameRecord, &FrameRecord::nameNode, &FrameRecord::nameKey> s_byName{kFirstBuckets, kMostBuckets};
List<FrameRecord, &FrameRecord::topLevels> s_topLevels;  // the active one is last

bool IsChildOfRoot(const FrameRecord& frame, int32_t id) {
    return frame.childId == id && frame.parent && !frame.parent->parent;
}

void Stack(FrameRecord& frame) {
    static uint64_t s_turn = 0;
    frame.sortTurn = ++s_turn;
    frame.parent->stack.insert(&frame);
    if (!(frame.state & kFrIsClippedOut)) frame.parent->childrenInSight.insert(&frame);
}

void Unstack(FrameRecord& frame) {
    frame.parent->stack.erase(&frame);
    frame.parent->childrenInSight.erase(&frame);
}

// Puts a top-level frame in front of all others, except the tooltip and the frame that follows the pointer.
void BringToFront(FrameRecord& frame) {
    if (IsChildOfRoot(frame, kFrTooltipId)) {
        if (s_topLevels.Last() != &frame) s_topLevels.InsertLast(&frame);
        return;
    }
    if (IsChildOfRoot(frame, kFrFollowerId)) {
        // The last frame in the list is the active one, which the follower must never be. A new follower is last, so
        // the frame below it comes to the front again.
        FrameRecord* below = s_topLevels.Prev(s_topLevels.Last());
        if (below && below != &frame) s_topLevels.InsertLast(below);
        return;
    }
    FrameRecord* below = s_topLevels.Last();
    while (below && (below == &frame || IsChildOfRoot(*below, kFrTooltipId) || IsChildOfRoot(*below, kFrFollowerId)))
        below = s_topLevels.Prev(below);
    if (below) s_topLevels.InsertAfter(&frame, below);
}

// Deactivates the active frame, and activates `frame` if it isn't null. If `frame` is the active one, it gets both
// messages.
void Activate(FrameRecord* frame) {
    const HFrame handle = frame ? frame->handle : 0;
    if (FrameRecord* active = s_topLevels.Last()) IFrameMsgSend(*active, kFrActivated, FrameDataFromValue(0));
    if (!frame || !FrameIsValid(handle) || !frame->topLevels.IsLinked()) return;
    BringToFront(*frame);
    IFrameCacheInvalidateOrder();
    IFrameMsgSend(*frame, kFrActivated, FrameDataFromValue(1));
}

}  // namespace

bool FrIsBelow::operator()(const FrameRecord* a, const FrameRecord* b) const {
    return std::tie(a->sortKey, a->sortTurn) < std::tie(b->sortKey, b->sortTurn);
}

void IFrameRelationInit(FrameRecord& frame, const char16_t* name) {
    FrameRecord* parent = frame.parent;
    EdCheck(parent || s_byId.IsEmpty());
    const HFrame parentHandle = parent ? parent->handle : 0;
    frame.idKey = {parentHandle, frame.childId};
    frame.nameKey = {parentHandle, name ? StrHashIW(name) : 0};
    if (parent) {
        parent->children.InsertLast(&frame);
        Stack(frame);
    }
    s_byId.Insert(&frame);
    if (name && !s_byName.Find(frame.nameKey)) s_byName.Insert(&frame);  // of several with this name, the first counts
}

void IFrameRelationDone(FrameRecord& frame) {
    EdCheck(!frame.topLevels.IsLinked());
    EdCheck(!frame.parent || frame.siblings.IsLinked());
    if (frame.parent) {
        Unstack(frame);
        frame.parent->childExtents.clear();
    }
    frame.siblings.Unlink();
    frame.idNode.Unlink();
    frame.nameNode.Unlink();
}

void IFrameRelationUpdateInSight(FrameRecord& frame, uint32_t oldState) {
    if (!frame.parent || !((oldState ^ frame.state) & kFrIsClippedOut)) return;
    if (frame.state & kFrIsClippedOut)
        frame.parent->childrenInSight.erase(&frame);
    else
        frame.parent->childrenInSight.insert(&frame);
}

FrameRecord& IFrameGetRoot() {
    EdCheck(!s_byId.IsEmpty());
    return *s_byId.First();
}

std::vector<FrameRecord*> IFrameListTopLevelsBackToFront() {
    std::vector<FrameRecord*> frames;
    for (FrameRecord* frame : s_topLevels) frames.push_back(frame);
    return frames;
}

void IFrameTopLevelRegister(FrameRecord& frame) {
    // The new frame counts as active at once, so the frame that was active gets no message.
    s_topLevels.InsertLast(&frame);
    Activate(&frame);
}

void IFrameTopLevelRemove(FrameRecord& frame) {
    if (!frame.topLevels.IsLinked()) return;
    const HFrame handle = frame.handle;
    if (s_topLevels.Last() == &frame) Activate(s_topLevels.Prev(&frame));
    if (FrameIsValid(handle)) frame.topLevels.Unlink();
}

HFrame FrFindChildByName(HFrame parent, uint32_t nameHash) {
    FrameRecord* child = s_byName.Find(FrameRecord::NameKey{IFrameGetRecordOrRoot(parent).handle, nameHash});
    return child ? child->handle : 0;
}

HFrame FrameGetParent(HFrame frame) { return IFrameGetRecord(frame).idKey.parent; }
int32_t FrameGetId(HFrame frame) { return IFrameGetRecord(frame).childId; }

HFrame FrameGetChild(HFrame parent, int32_t id) {
    FrameRecord* child = s_byId.Find(FrameRecord::IdKey{IFrameGetRecordOrRoot(parent).handle, id});
    return child ? child->handle : 0;
}

HFrame FrameEnumChild(HFrame frame, FrEnum mode, HFrame from) {
    const FrameRecord& parent = IFrameGetRecord(frame);
    const auto& inOrder = parent.children;
    const FrStack& stack = parent.stack;
    auto start = [&] {
        FrameRecord& child = IFrameGetRecord(from);
        EdCheck(child.parent == &parent);
        return &child;
    };
    auto at = [&](FrStack::const_iterator place) { return place == stack.end() ? nullptr : *place; };
    auto before = [&](FrStack::const_iterator place) { return place == stack.begin() ? nullptr : *std::prev(place); };
    FrameRecord* child = nullptr;
    switch (mode) {
        case FrEnum::kFirst: child = inOrder.First(); break;
        case FrEnum::kLast: child = inOrder.Last(); break;
        case FrEnum::kNext: child = inOrder.Next(start()); break;
        case FrEnum::kPrevious: child = inOrder.Prev(start()); break;
        case FrEnum::kFirstBySortKey: child = at(stack.begin()); break;
        case FrEnum::kLastBySortKey: child = before(stack.end()); break;
        case FrEnum::kNextBySortKey: child = at(stack.upper_bound(start())); break;
        case FrEnum::kPreviousBySortKey: child = before(stack.find(start())); break;
        default: EdCheck(false);
    }
    return child ? child->handle : 0;
}

bool FrameContains(HFrame frame, HFrame other) {
    const FrameRecord* container = &IFrameGetRecord(frame);
    const FrameRecord* inside = other ? &IFrameGetRecord(other) : nullptr;
    while (inside && inside != container) inside = inside->parent;
    return inside != nullptr;
}

void FrameReorder(HFrame frame, bool isBefore, HFrame other) {
    FrameRecord& record = IFrameGetRecord(frame);
    FrameRecord* at = other ? &IFrameGetRecord(other) : nullptr;
    EdCheck(record.parent && (!at || at->parent == record.parent));
    if (at == &record) return;
    if (isBefore)
        record.parent->children.InsertBefore(&record, at);
    else
        record.parent->children.InsertAfter(&record, at);
}

void FrameSetSortKey(HFrame frame, int32_t key) {
    FrameRecord& record = IFrameGetRecord(frame);
    if (record.sortKey == key || !record.parent) return;
    Unstack(record);
    record.sortKey = key;
    Stack(record);
    IFrameCacheInvalidateOrder();
}

void FrameActivate(HFrame frame) {
    FrameRecord* record = &IFrameGetRecord(frame);
    while (!record->HasTopLevelStyle() && record->parent) record = record->parent;
    // A frame that isn't inside a top-level frame only deactivates the active one.
    Activate(record->topLevels.IsLinked() ? record : nullptr);
}
