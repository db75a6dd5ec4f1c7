#include "View/Stage/AvTrigger.h"

#include <memory>

namespace {

struct Schedule {
    double clock = 0;
    uint64_t lastNumber = 0;
    PriQ<AvTrigger, &AvTrigger::turn, std::less<>> pending;  // it owns them
};
Schedule& TheSchedule() {
    static Schedule& s_schedule = *new Schedule;
    return s_schedule;
}

std::unique_ptr<AvTrigger> Take(AvTrigger& trigger) {
    TheSchedule().pending.Remove(&trigger);
    return std::unique_ptr<AvTrigger>(&trigger);
}

}  // namespace

void AvTriggerReset() { TheSchedule().clock = 0; }
double AvTriggerGetClock() { return TheSchedule().clock; }

void AvTriggerShutdown() {
    while (AvTrigger* trigger = TheSchedule().pending.First()) AvTriggerCancel(*trigger);
}

void AvTriggerAdvance(float seconds) {
    Schedule& schedule = TheSchedule();
    schedule.clock += seconds;
    while (!schedule.pending.IsEmpty() && schedule.pending.First()->due <= schedule.clock)
        AvTriggerFireNow(*schedule.pending.First());
}

void AvTriggerFireNow(AvTrigger& trigger) {
    if (std::exchange(trigger.hasFired, true)) return;
    trigger.link.Unlink();
    Take(trigger)->action();
}

void AvTriggerCancel(AvTrigger& trigger) {
    if (!trigger.hasFired) Take(trigger);
}

AvTrigger& AvTriggers::Add(float delay, std::function<void()> action, uint32_t type, uint32_t key) {
    Schedule& schedule = TheSchedule();
    auto* trigger = new AvTrigger{.type = type,
                                  .key = key,
                                  .number = ++schedule.lastNumber,
                                  .due = schedule.clock + (delay > 0 ? delay : 0),
                                  .action = std::move(action)};
    schedule.pending.Insert(trigger, std::pair(trigger->due, trigger->number));
    m_triggers.InsertLast(trigger);
    return *trigger;
}

void AvTriggers::CancelAll() {
    while (AvTrigger* trigger = m_triggers.First()) AvTriggerCancel(*trigger);
}

AvTrigger* AvTriggers::Find(uint32_t type) const {
    return FindIf([=](const AvTrigger& trigger) { return trigger.type == type; });
}

bool AvTriggers::IsEmpty() const { return m_triggers.IsEmpty(); }

// It goes by their numbers: the one that is last now may be cancelled by one before it.
void AvTriggers::Settle(const std::function<bool(const AvTrigger&)>& fires) {
    const uint64_t last = TheSchedule().lastNumber;
    for (AvTrigger* trigger; (trigger = m_triggers.First()) && trigger->number <= last;)
        fires(*trigger) ? AvTriggerFireNow(*trigger) : AvTriggerCancel(*trigger);
}
