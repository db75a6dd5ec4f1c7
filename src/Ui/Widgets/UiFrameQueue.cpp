#include "Ui/Widgets/UiFrameQueue.h"

#include <cmath>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrMouse.h"
#include "Ui/Kit/UiWindow.h"

namespace {

// Where a container aligns its children, in one direction.
enum Side : uint32_t { kStart = 0, kMiddle = 1, kEnd = 2 };
// The sides for both directions, in one number for the container's user data.
constexpr uint32_t PackSides(uint32_t x, uint32_t y) { return x | y << 2; }

// Returns the part of the parent that is nearest to the container.
Side NearestSide(float start, float length, float room) {
    const float toStart = std::abs(start), toEnd = std::abs(start + length - room);
    const float toMiddle = std::abs(start + length / 2 - room / 2);
    if (toMiddle < std::min(toStart, toEnd)) return kMiddle;
    return toStart <= toEnd ? kStart : kEnd;
}

void Arrange(HFrame container, Vec2 room, UserWord sides) {
    const Vec2 share = {float(sides & 3) / 2, float(sides >> 2) / 2};  // how much of the free space is before a child
    for (HFrame child : UiGetChildren(container)) {
        const Vec2 size = FrameMeasure(child, room);
        FrameSetRect(child, (room - size) * share, size);
    }
}

struct Queue {
    HFrame frame;
    UserWord priority;
};
std::vector<Queue> s_queues;  // the highest priority first
HFrame s_shown;
UserWord s_lastTurn;
constexpr UserWord kNotQueued = ~UserWord(0);  // in a child's user data, which otherwise holds its turn

bool IsQueued(HFrame child) { return FrameGetUserData(child) != kNotQueued; }

HFrame FindQueued(HFrame queue, HFrame after = 0) {
    HFrame child = after ? FrameEnumChild(queue, FrEnum::kNext, after) : FrameEnumChild(queue, FrEnum::kFirst);
    while (child && (!IsQueued(child) || FrameIsDestroying(child))) child = FrameEnumChild(queue, FrEnum::kNext, child);
    return child;
}

void Show(HFrame child) {
    const HFrame queue = FrameGetParent(child);
    s_shown = child;
    FrameShow(child, true);
    UiQueuedShow(child);
    if (s_shown == child) FrameBroadcast(kUiQueuedFrameShown, true);  // the child may have finished already
    if (!FrameIsValid(queue)) return;
    FrameInvalidate(queue);
    FrameInvalidateLayout(queue);
}

void ShowNext() {
    if (s_shown) return;
    HFrame next = 0;
    UserWord priority = 0;  // that of the queue in which `next` waits
    for (const Queue& queue : s_queues) {
        if (next && queue.priority != priority) break;  // all further queues have a lower priority
        const HFrame first = FrameIsDestroying(queue.frame) ? 0 : FindQueued(queue.frame);
        if (first && (!next || FrameGetUserData(first) < FrameGetUserData(next))) {
            next = first;
            priority = queue.priority;
        }
    }
    if (next) Show(next);
}

void SetTurn(HFrame child, UserWord turn) {
    FrameSetUserData(child, turn);
    FrameReorder(child, kFrBefore, 0);  // to the end of the line
}

void Hide(HFrame child) {
    FrameShow(child, false);
    FrameBroadcast(kUiQueuedFrameShown, false);
}

void Dequeue(HFrame child, bool hides) {
    SetTurn(child, kNotQueued);
    if (hides) Hide(child);
    if (child != s_shown) return;
    s_shown = 0;
    ShowNext();
}

// Adds a child to a queue. Returns 0 if too many children are waiting already.
HFrame Add(HFrame queue, const UiNewChild& wanted) {
    constexpr size_t kMost = 1000;
    if (UiGetChildren(queue).size() == kMost) return 0;
    const HFrame child = UiPlacementContainerCreateChild(queue, wanted);
    FrameShow(child, false);
    // A child that has nothing to show may have left the queue while it was being created.
    if (!IsQueued(child)) return child;
    FrameSetUserData(child, ++s_lastTurn);
    if (!s_shown)
        Show(child);
    else if (FrameGetParent(s_shown) == queue)
        UiQueuedHasFollower(s_shown);
    return child;
}

void Remove(HFrame child) {
    if (!FrameIsVisible(child)) return FrameDestroy(child);
    if (!IsQueued(child)) return;  // it has made room for the next child, and ends by itself
    uint32_t hides = 1;
    FrameSend(child, kUiQueuedRemove, nullptr, &hides);
    if (FrameIsValid(child)) Dequeue(child, hides);
}

void OnChild(HFrame queue, const FrNotify& notify) {
    const HFrame child = notify.child;
    switch (notify.code) {
        case kFrNotifyDestroyed: {
            Dequeue(child, true);  // also reports that the child is hidden
            if (!FrameIsValid(queue) || FrameIsDestroying(queue) || !FrameGetStyle(queue, kUiQueueEndsWhenEmpty))
                return;
            // The child is still in the list while it is being destroyed.
            const bool isLastChild = FrameEnumChild(queue, FrEnum::kFirst) == FrameEnumChild(queue, FrEnum::kLast);
            if (isLastChild) FrameDestroy(queue);
            return;
        }
        case kUiQueuedIsDone:
        case kUiQueuedMakesRoom: return Dequeue(child, notify.code == kUiQueuedIsDone);
        case kUiQueuedHides: return Hide(child);
        case kUiQueuedWaitsAgain:
            if (child == s_shown || IsQueued(child)) return;
            SetTurn(child, ++s_lastTurn);
            return ShowNext();
        case kUiQueuedAsksTurn: FrameData<uint32_t>(notify.answer) = child == s_shown; return;
        case kUiQueuedAsksNext: FrameData<uint32_t>(notify.answer) = FindQueued(queue, child) != 0; return;
    }
}

}  // namespace

UserWord UiPlacementContainerProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrCreate:
            FrameIgnoreMouse(msg.frame);
            *msg.user = PackSides(kMiddle, kMiddle);
            break;
        case kFrPlaced: {
            const auto& at = FrameData<FrPlaced>(data);
            const UserWord sides =
                PackSides(NearestSide(at.x, at.width, at.parentWidth), NearestSide(at.y, at.height, at.parentHeight));
            if (Assign(*msg.user, sides)) FrameInvalidateLayout(msg.frame);
            break;
        }
        case kFrArrange: Arrange(msg.frame, FrameData<FrArrange>(data).ClientSize(), *msg.user); break;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = FrameData<FrMeasure>(data).Available(); break;
        case UiPlacementContainerCreateChild: {
            const UiNewChild child = UiPlacementContainerCreateChild.Read(data);
            UiPlacementContainerCreateChild.Answer(result) = FrameCreate(
                msg.frame, child.style | kFrArrangedByParent | kFrSizesParent, child.id, child.proc, child.createParam);
            break;
        }
        case UiPlacementContainerDestroyChild: {
            const HFrame child = FrameGetChild(msg.frame, UiPlacementContainerDestroyChild.Read(data));
            EdCheck(child);
            FrameDestroy(child);
            break;
        }
        case UiPlacementContainerGetChild:
            UiPlacementContainerGetChild.Answer(result) =
                FrameGetChild(msg.frame, UiPlacementContainerGetChild.Read(data));
            break;
    }
    return 0;
}

UserWord UiFrameQueueProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiPlacementContainerProc); break;
        case kFrCreate: {
            const auto priority = FrameData<UserWord>(data);
            s_queues.insert(
                std::ranges::find_if(s_queues, [&](const Queue& other) { return other.priority <= priority; }),
                {msg.frame, priority});
            break;
        }
        case kFrDetached: std::erase_if(s_queues, [&](const Queue& queue) { return queue.frame == msg.frame; }); break;
        case kFrChildNotify: OnChild(msg.frame, FrameData<FrNotify>(data)); break;
        case UiFrameQueueClear: FrameDestroyChildren(msg.frame); break;
        case UiFrameQueueRemove:
            if (const HFrame child = FrameGetChild(msg.frame, UiFrameQueueRemove.Read(data))) Remove(child);
            break;
        case UiFrameQueueGetChild:
            UiFrameQueueGetChild.Answer(result) = FrameGetChild(msg.frame, UiFrameQueueGetChild.Read(data));
            break;
        case UiFrameQueueAdd: UiFrameQueueAdd.Answer(result) = Add(msg.frame, UiFrameQueueAdd.Read(data)); break;
    }
    return FrameDefaultProc(msg, data, result);
}
