#include "View/Stage/AvTrigger.h"

#include <memory>
#include <vector>

namespace {

struct Schedule {
    double clock = 0;
    uint64_t lastNumber = 0;
    PriQ<AvTimer, &AvTimer::turn, std::less<>> pending;  // owns the triggers
    std::vector<std::unique_ptr<AvTimer>> spent;         // kept for reuse: a crowd adds triggers in every frame
};
Schedule& TheSchedule() {
    static Schedule& s_schedule = *new Schedule;
    return s_schedule;
}

struct Retire {
    void operator()(AvTimer* trigger) const {
        trigger->link.Unlink();
        trigger->action = nullptr;
        TheSchedule().spent.emplace_back(trigger);
    }
};
// Takes the trigger off the schedule. The trigger is retired when the result is destroyed.
std::unique_ptr<AvTimer, Retire> Take(AvTimer& trigger) {
    TheSchedule().pending.Remove(&trigger);
    return std::unique_ptr<AvTimer, Retire>(&trigger);
}

AvTimer* GetUnused() {
    std::vector<std::unique_ptr<AvTimer>>& spent = TheSchedule().spent;
    if (spent.empty()) return new AvTimer;
    AvTimer* trigger = spent.back().release();
    spent.pop_back();
    return trigger;
}

}  // namespace

void AvTriggerReset() { TheSchedule().clock = 0; }
double AvTriggerGetClock() { return TheSchedule().clock; }

void AvTriggerShutdown() {
    while (AvTimer* trigger = TheSchedule().pending.First()) AvTriggerCancel(*trigger);
}

void AvTriggerAdvance(float seconds) {
    Schedule& schedule = TheSchedule();
    schedule.clock += seconds;
    while (!schedule.pending.IsEmpty() && schedule.pending.First()->due <= schedule.clock)
        AvTriggerFireNow(*schedule.pending.First());
}

void AvTriggerFireNow(AvTimer& trigger) {
    if (std::exchange(trigger.hasFired, true)) return;
    trigger.link.Unlink();  // now, because the action may destroy the owner and its list
    Take(trigger)->action();
}

void AvTriggerCancel(AvTimer& trigger) {
    if (!trigger.hasFired) Take(trigger);
}

AvTimer& AvTriggers::Add(float delay, std::function<void()> action, uint32_t type, uint32_t key) {
    Schedule& schedule = TheSchedule();
    AvTimer* trigger = GetUnused();
    trigger->type = type;
    trigger->key = key;
    trigger->number = ++schedule.lastNumber;
    trigger->due = schedule.clock + (delay > 0 ? delay : 0);
    trigger->hasFired = false;
    trigger->action = std::move(action);
    schedule.pending.Insert(trigger, std::pair(trigger->due, trigger->number));
    m_triggers.InsertLast(trigger);
    return *trigger;
}

void AvTriggers::CancelAll() {
    while (AvTimer* trigger = m_triggers.First()) AvTriggerCancel(*trigger);
}

AvTimer* AvTriggers::Find(uint32_t type) const {
    return FindIf([=](const AvTimer& trigger) { return trigger.type == type; });
}

bool AvTriggers::IsEmpty() const { return m_triggers.IsEmpty(); }

// Fires or cancels all triggers that are pending now, but none that are added meanwhile.
void AvTriggers::Settle(const std::function<bool(const AvTimer&)>& fires) {
    const uint64_t last = TheSchedule().lastNumber;
    for (AvTimer* trigger; (trigger = m_triggers.First()) && trigger->number <= last;) {
        if (fires(*trigger))
            AvTriggerFireNow(*trigger);
        else
            AvTriggerCancel(*trigger);
    }
}
