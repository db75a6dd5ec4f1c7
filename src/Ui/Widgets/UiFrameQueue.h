// Containers for what the game shows for a while.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrNotice.h"

struct UiNewChild {
    uint32_t style = 0;
    int32_t id;
    FrameProc proc;
    UserWord createParam = 0;
};

// Gives each child the size that it wants, at that side of itself which is nearest to a side of its parent.
FrameProcedure UiPlacementContainerProc;
constexpr CtlMessage<HFrame(UiNewChild)> UiPlacementContainerCreateChild{64};
constexpr CtlMessage<void(int32_t)> UiPlacementContainerDestroyChild{65};
constexpr CtlMessage<HFrame(int32_t)> UiPlacementContainerGetChild{66};

// Such a container whose children wait in line. Of all queues' children one is shown at a time: the oldest of those in
// the queues of the highest priority, which is the create parameter.
FrameProcedure UiFrameQueueProc;
constexpr uint32_t kUiQueueEndsWhenEmpty = 0x400;  // a style
constexpr CtlMessage<void()> UiFrameQueueClear{67};
constexpr CtlMessage<void(int32_t)> UiFrameQueueRemove{68};  // one that waits is destroyed, one that is shown is asked
constexpr CtlMessage<HFrame(UiNewChild)> UiFrameQueueAdd{69};
constexpr CtlMessage<HFrame(int32_t)> UiFrameQueueGetChild{71};
constexpr UiEventCode<bool> kUiQueuedFrameShown{0x10000099};  // false: one was hidden

// What a child notifies its queue of. The queue has its user data.
enum UiQueuedNotify : uint32_t {
    kUiQueuedIsDone = 6,      // it is hidden, and the next one comes
    kUiQueuedMakesRoom = 7,   // the same, but it stays in sight
    kUiQueuedHides = 8,       // and keeps its turn
    kUiQueuedWaitsAgain = 9,  // after one of the first two
    kUiQueuedAsksTurn = 10,   // answer: uint32_t, whether it is the one that is shown
    kUiQueuedAsksNext = 11,   // the same: whether another waits behind it in its queue
};
// What a child is told.
constexpr CtlMessage<void()> UiQueuedShow{64};
constexpr uint32_t kUiQueuedRemove = 65;  // result: uint32_t, 1 at first; 0: it stays in sight, to fade out
constexpr CtlMessage<void()> UiQueuedHasFollower{66};
