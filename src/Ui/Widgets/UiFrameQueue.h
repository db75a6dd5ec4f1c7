// Containers for frames that the game shows only for a while.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrNotice.h"

struct UiNewChild {
    uint32_t style = 0;
    int32_t id;
    FrameProc proc;
    UserWord createParam = 0;
};

// Gives each child the size that it wants. The children are aligned to the side of the container that is nearest to an
// edge of its parent.
FrameProcedure UiPlacementContainerProc;
constexpr CtlMessage<HFrame(UiNewChild)> UiPlacementContainerCreateChild{64};
constexpr CtlMessage<void(int32_t)> UiPlacementContainerDestroyChild{65};
constexpr CtlMessage<HFrame(int32_t)> UiPlacementContainerGetChild{66};

// A UiPlacementContainerProc whose children wait in line. Of all the queues' children, only one is shown at a time: the
// oldest one in the queues with the highest priority. Creation parameter: the queue's priority.
FrameProcedure UiFrameQueueProc;
constexpr uint32_t kUiQueueEndsWhenEmpty = 0x400;  // a style: the queue is destroyed with its last child
constexpr CtlMessage<void()> UiFrameQueueClear{67};
// Destroys a child that is waiting. One that is visible gets kUiQueuedRemove.
constexpr CtlMessage<void(int32_t)> UiFrameQueueRemove{68};
constexpr CtlMessage<HFrame(UiNewChild)> UiFrameQueueAdd{69};
constexpr CtlMessage<HFrame(int32_t)> UiFrameQueueGetChild{71};
constexpr UiEventCode<bool> kUiQueuedFrameShown{0x10000099};  // false: a child was hidden

// Notifications from a child to its queue. The queue uses the child's user data.
enum UiQueuedNotify : uint32_t {
    kUiQueuedIsDone = 6,      // hides the child, and shows the next one
    kUiQueuedMakesRoom = 7,   // leaves the child visible, and shows the next one
    kUiQueuedHides = 8,       // hides the child, but keeps its turn
    kUiQueuedWaitsAgain = 9,  // puts the child back in line, after kUiQueuedIsDone or kUiQueuedMakesRoom
    kUiQueuedAsksTurn = 10,   // answer: uint32_t, whether it is the child's turn
    kUiQueuedAsksNext = 11,   // answer: uint32_t, whether another child waits behind it in its queue
};
// Messages from the queue to a child.
constexpr CtlMessage<void()> UiQueuedShow{64};
constexpr uint32_t kUiQueuedRemove = 65;  // the child sets the result, a uint32_t, to 0 if it fades out by itself
constexpr CtlMessage<void()> UiQueuedHasFollower{66};
