// Triggers: functions that are called a little later, by the clock of the views.
//
//     AvTriggers m_triggers;                        // a member: its destructor cancels all pending triggers
//     m_triggers.Add(0.15f, [this] { EndFlash(); });
//
// Triggers fire in the order of their times. Those with the same time fire in the order in which they were added. A
// trigger may add and cancel other triggers, and destroy its owner.
#pragma once

#include <functional>

#include "Base/rtl/List.h"
#include "Base/rtl/PriQ.h"

struct AvTimer {
    uint32_t type, key;     // the owner finds the trigger by these
    uint64_t number;        // counts up from 1
    double due;             // in seconds, on the clock of AvTriggerGetClock
    bool hasFired = false;  // already set while the action is running
    std::function<void()> action;
    Link<AvTimer> link;
    PriQNode<AvTimer, std::pair<double, uint64_t>> turn;
};

void AvTriggerReset();  // sets the clock to 0; call it while no trigger is pending
void AvTriggerShutdown();
void AvTriggerAdvance(float seconds);
double AvTriggerGetClock();

// Both destroy the trigger. They do nothing if it is already firing.
void AvTriggerFireNow(AvTimer& trigger);
void AvTriggerCancel(AvTimer& trigger);

class AvTriggers {
public:
    AvTriggers() = default;
    ~AvTriggers() { CancelAll(); }

    AvTimer& Add(float delay, std::function<void()> action, uint32_t type = 0, uint32_t key = 0);
    void CancelAll();

    // Returns the oldest pending trigger that passes the test, or null.
    template <class Test>
    AvTimer* FindIf(Test test) const {
        for (AvTimer* trigger : m_triggers)
            if (test(*trigger)) return trigger;
        return nullptr;
    }
    AvTimer* Find(uint32_t type) const;
    bool IsEmpty() const;

    // Goes through the pending triggers, oldest first: fires those that the test accepts, and cancels the others.
    // Triggers that are added meanwhile stay pending.
    void Settle(const std::function<bool(const AvTimer&)>& fires);

private:
    List<AvTimer, &AvTimer::link> m_triggers;
};
