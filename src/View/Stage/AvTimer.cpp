#include "View/Stage/AvTimer.h"

#include <memory>
#include <vector>

namespace {

struct Schedule {
    double clock = 0;
    uint64_t lastNumber = 0;
    PriQ<AvTimer, &AvTimer::turn, std::less<>> pending;  // owns the timers
    std::vector<std::unique_ptr<AvTimer>> spent;         // kept for reuse: a crowd adds timers in every frame
};
Schedule& TheSchedule() {
    static Schedule& s_schedule = *new Schedule;
    return s_schedule;
}

struct Retire {
    void operator()(AvTimer* timer) const {
        timer->link.Unlink();
        timer->action = nullptr;
        TheSchedule().spent.emplace_back(timer);
    }
};
// Takes the timer off the schedule. The timer is retired when the result is destroyed.
std::unique_ptr<AvTimer, Retire> Take(AvTimer& timer) {
    TheSchedule().pending.Remove(&timer);
    return std::unique_ptr<AvTimer, Retire>(&timer);
}

AvTimer* GetUnused() {
    std::vector<std::unique_ptr<AvTimer>>& spent = TheSchedule().spent;
    if (spent.empty()) return new AvTimer;
    AvTimer* timer = spent.back().release();
    spent.pop_back();
    return timer;
}

}  // namespace

void AvTriggerReset() { TheSchedule().clock = 0; }
double AvTriggerGetClock() { return TheSchedule().clock; }

void AvTriggerShutdown() {
    while (AvTimer* timer = TheSchedule().pending.First()) AvTriggerCancel(*timer);
}

void AvTriggerAdvance(float seconds) {
    Schedule& schedule = TheSchedule();
    schedule.clock += seconds;
    while (!schedule.pending.IsEmpty() && schedule.pending.First()->due <= schedule.clock)
        AvTriggerFireNow(*schedule.pending.First());
}

void AvTriggerFireNow(AvTimer& timer) {
    if (std::exchange(timer.hasFired, true)) return;
    timer.link.Unlink();  // now, because the action may destroy the owner and its list
    Take(timer)->action();
}

void AvTriggerCancel(AvTimer& timer) {
    if (!timer.hasFired) Take(timer);
}

AvTimer& AvTimers::Add(float delay, std::function<void()> action, uint32_t type, uint32_t key) {
    Schedule& schedule = TheSchedule();
    AvTimer* timer = GetUnused();
    timer->type = type;
    timer->key = key;
    timer->number = ++schedule.lastNumber;
    timer->due = schedule.clock + (delay > 0 ? delay : 0);
    timer->hasFired = false;
    timer->action = std::move(action);
    schedule.pending.Insert(timer, std::pair(timer->due, timer->number));
    m_timers.InsertLast(timer);
    return *timer;
}

void AvTimers::CancelAll() {
    while (AvTimer* timer = m_timers.First()) AvTriggerCancel(*timer);
}

AvTimer* AvTimers::Find(uint32_t type) const {
    return FindIf([=](const AvTimer& timer) { return timer.type == type; });
}

bool AvTimers::IsEmpty() const { return m_timers.IsEmpty(); }

// Fires or cancels all timers that are pending now, but none that are added meanwhile.
void AvTimers::FireOrCancelAll(const std::function<bool(const AvTimer&)>& mustFire) {
    const uint64_t last = TheSchedule().lastNumber;
    for (AvTimer* timer; (timer = m_timers.First()) && timer->number <= last;) {
        if (mustFire(*timer))
            AvTriggerFireNow(*timer);
        else
            AvTriggerCancel(*timer);
    }
}
