// The timers of a context. They fire once, with the frame.
#pragma once

#include "Base/rtl/PriQ.h"
#include "Engine/Event/Evt.h"

// Who is due first, and among those due together who came first.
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
    uint32_t start;
    PriQNode<EvtTimer, EvtDue> due;
};

struct EvtTimerQueue {
    ~EvtTimerQueue();

    PriQ<EvtTimer, &EvtTimer::due, EvtDueBefore> timers;
    uint32_t order = 0;
};

// `now` is the context's game time.
void EvtTimerQueueAdd(EvtTimerQueue& queue, uint32_t now, float seconds, EvtHandler procedure, UserWord user);
void EvtTimerQueueRemove(EvtTimerQueue& queue, EvtHandler procedure, UserWord user);  // nothing when there is none
void EvtTimerQueueRun(EvtTimerQueue& queue, uint32_t now);
