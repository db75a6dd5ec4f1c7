// Timers: functions that are called a little later, by the clock of the views.
//
//     AvTimers m_timers;                        // a member: its destructor cancels all pending timers
//     m_timers.Add(0.15f, [this] { EndFlash(); });
//
// Timers fire in the order of their times. Those with the same time fire in the order in which they were added. A
// timer may add and cancel other timers, and destroy its owner.
#pragma once

#include <functional>

#include "Base/rtl/List.h"
#include "Base/rtl/PriQ.h"

struct AvTimer {
    uint32_t type, key;     // the owner finds the timer by these
    uint64_t number;        // counts up from 1
    double due;             // in seconds, on the clock of AvTriggerGetClock
    bool hasFired = false;  // already set while the action is running
    std::function<void()> action;
    Link<AvTimer> link;
    PriQNode<AvTimer, std::pair<double, uint64_t>> turn;
};

// These run all timers, and their clock.
void AvTriggerReset();  // sets the clock to 0; call it while no timer is pending
void AvTriggerShutdown();
void AvTriggerAdvance(float seconds);
double AvTriggerGetClock();

// Both destroy the timer. They do nothing if it is already firing.
void AvTriggerFireNow(AvTimer& timer);
void AvTriggerCancel(AvTimer& timer);

class AvTimers {
public:
    AvTimers() = default;
    ~AvTimers() { CancelAll(); }

    AvTimer& Add(float delay, std::function<void()> action, uint32_t type = 0, uint32_t key = 0);
    void CancelAll();

    // Returns the oldest pending timer that passes the test, or null.
    template <class Test>
    AvTimer* FindIf(Test test) const {
        for (AvTimer* timer : m_timers)
            if (test(*timer)) return timer;
        return nullptr;
    }
    AvTimer* Find(uint32_t type) const;
    bool IsEmpty() const;

    // Goes through the pending timers, oldest first: fires those that the test accepts, and cancels the others.
    // Timers that are added meanwhile stay pending.
    void FireOrCancelAll(const std::function<bool(const AvTimer&)>& mustFire);

private:
    List<AvTimer, &AvTimer::link> m_timers;
};
