#include "Engine/Event/EvtTimer.h"

#include <memory>

EvtTimerQueue::~EvtTimerQueue() {
    while (!timers.IsEmpty()) delete timers.RemoveFirst();
}

void EvtTimerQueueAdd(EvtTimerQueue& queue, uint32_t now, float seconds, EvtHandler procedure, UserWord user) {
    EdCheck(procedure != nullptr);
    auto* timer = new EvtTimer{.procedure = procedure, .user = user, .start = now, .due = {}};
    const auto delayMs = int32_t(seconds * 1000);  // may be negative: the timer then fires in the next frame
    queue.timers.Insert(timer, EvtDue{now + uint32_t(delayMs), queue.order++});
}

void EvtTimerQueueRemove(EvtTimerQueue& queue, EvtHandler procedure, UserWord user) {
    for (uint32_t i = 0; i < queue.timers.Count(); ++i) {
        EvtTimer* timer = queue.timers[i];
        if (timer->procedure != procedure || timer->user != user) continue;
        queue.timers.Remove(timer);
        delete timer;
        return;
    }
}

void EvtTimerQueueRun(EvtTimerQueue& queue, uint32_t now) {
    // Timers that are set while others fire wait for the next frame, however short they are.
    const uint32_t firstNewOrder = queue.order;
    while (EvtTimer* first = queue.timers.First()) {
        const EvtDue& due = first->due.priority;
        const bool isEarly = TimeBefore()(now, due.ms), isNew = !TimeBefore()(due.order, firstNewOrder);
        if (isEarly || isNew) return;
        std::unique_ptr<EvtTimer> timer(queue.timers.RemoveFirst());
        uint32_t elapsed = now - timer->start;
        EvtTimerData data{.user = timer->user, .elapsedSeconds = float(elapsed) * 0.001f, .elapsedMs = elapsed};
        EvtInfo info{.origin = 0, .type = EvtType::kTimer, .size = sizeof data, .stop = nullptr, .checksums = nullptr};
        timer->procedure(info, &data);
    }
}
