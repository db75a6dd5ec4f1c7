// Things that are to happen a little later, on the clock of the views.
//
//     AvTriggers m_triggers;                        // a member: what is still pending goes with it
//     m_triggers.Add(0.15f, [this] { EndFlash(); });
//
// They fire in the order of their times, and those of one time in the order they were added. A trigger may add and
// cancel others, and destroy its owner.
#pragma once

#include <functional>

#include "Base/rtl/List.h"
#include "Base/rtl/PriQ.h"

struct AvTrigger {
    uint32_t type, key;  // for its owner to find it by
    uint64_t number;     // counts up from 1
    double due;
    bool hasFired = false;  // it is firing
    std::function<void()> action;
    Link<AvTrigger> link;
    PriQNode<AvTrigger, std::pair<double, uint64_t>> turn;
};

void AvTriggerReset();  // the clock begins at 0
void AvTriggerShutdown();
void AvTriggerAdvance(float seconds);
double AvTriggerGetClock();

// After either, the trigger is gone. One that is firing isn't fired again.
void AvTriggerFireNow(AvTrigger& trigger);
void AvTriggerCancel(AvTrigger& trigger);

class AvTriggers {
public:
    AvTriggers() = default;
    ~AvTriggers() { CancelAll(); }

    AvTrigger& Add(float delay, std::function<void()> action, uint32_t type = 0, uint32_t key = 0);
    void CancelAll();

    // The oldest of those that are pending, or null.
    template <class Test>
    AvTrigger* FindIf(Test test) const {
        for (AvTrigger* trigger : m_triggers)
            if (test(*trigger)) return trigger;
        return nullptr;
    }
    AvTrigger* Find(uint32_t type) const;
    bool IsEmpty() const;

    // Fires those that the test accepts and cancels the others, oldest first. What they add stays pending.
    void Settle(const std::function<bool(const AvTrigger&)>& fires);

private:
    List<AvTrigger, &AvTrigger::link> m_triggers;
};
