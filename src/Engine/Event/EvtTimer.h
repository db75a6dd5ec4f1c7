// The timers of a context. They fire once, at the start of a frame.
#pragma once

#include "Base/rtl/PriQ.h"
#include "Engine/Event/Evt.h"

// When a timer or a context's next step is due. If several are due at the same time, the lowest `order` comes first.
struct EvtDue {
    uint32_t ms;
    uint32_t order;
};
struct EvtDueBefore {
    bool operator()(const EvtDue& a, const EvtDue& b) const {
        return a.ms == b.ms ? TimeBefore()(a.order, b.order) : TimeBefore()(a.ms, b.ms);
    }
};

struct EvtTimer {
    EvtHandler procedure;
    UserWord user;
    uint32_t start;  // in ms of game time
    PriQNode<EvtTimer, EvtDue> due;
};

struct EvtTimerQueue {
    ~EvtTimerQueue();

    PriQ<EvtTimer, &EvtTimer::due, EvtDueBefore> timers;
    uint32_t order = 0;  // for the next timer
};

// `now` is the context's game time, in ms.
void EvtTimerQueueAdd(EvtTimerQueue& queue, uint32_t now, float seconds, EvtHandler procedure, UserWord user);
// Removes a timer, if there is one for this procedure and user.
void EvtTimerQueueRemove(EvtTimerQueue& queue, EvtHandler procedure, UserWord user);
void EvtTimerQueueRun(EvtTimerQueue& queue, uint32_t now);
