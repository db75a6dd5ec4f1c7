// The clocks of the agent world, and what waits for them. Agents are timed objects, and so is everything else that goes
// by the server's time.
//
//     struct Reservation : AgTimerEntry {
//         void Fire() override { Cancel(), ...; }
//     };
//     AgTimerScheduleServer(reservation, AgGetServerTime() + 5000);
#pragma once

#include <span>

#include "Base/rtl/PriQ.h"

class AgTimer;

class AgTimerEntry {
public:
    explicit AgTimerEntry(uint32_t orderKey = 0) : m_orderKey(orderKey) {}  // of those due together, the lower is first
    AgTimerEntry(const AgTimerEntry&) = delete;
    virtual ~AgTimerEntry() { Cancel(); }

    // The clock shows the due time. The entry must be scheduled anew, cancelled or deleted.
    virtual void Fire() = 0;

    bool IsQueued() const { return m_node.IsQueued(); }
    uint32_t Due() const {
        EdCheck(IsQueued());
        return m_node.priority.due;
    }
    void Cancel();

private:
    friend AgTimer;
    struct Order {
        uint32_t due, key;
    };
    PriQNode<AgTimerEntry, Order> m_node;
    AgTimer* m_timer = nullptr;
    uint32_t m_orderKey;
};

// The due time must not be past.
void AgTimerScheduleServer(AgTimerEntry& entry, uint32_t due);
void AgTimerScheduleClient(AgTimerEntry& entry, uint32_t due);
// One entry for several deadlines on the server's clock: the earliest of those whose bit is set, or none.
void AgTimerScheduleEarliest(AgTimerEntry& entry, uint32_t mask, std::span<const uint32_t> times);

class AgTimer {
public:
    uint32_t Now() const { return m_now; }
    void SetClock(uint32_t now);  // what is queued keeps its delay
    void Schedule(AgTimerEntry& entry, uint32_t due);

    // Fires what comes due, each at its own time, and calls `between` before each and at the end. Tells how long it is
    // to the next entry, or -1.
    int32_t Advance(uint32_t ms, void (*between)());

private:
    friend AgTimerEntry;
    struct Before {
        bool operator()(AgTimerEntry::Order a, AgTimerEntry::Order b) const {
            return a.due == b.due ? a.key < b.key : TimeBefore()(a.due, b.due);
        }
    };
    PriQ<AgTimerEntry, &AgTimerEntry::m_node, Before> m_queue;
    uint32_t m_now = 0;
    bool m_isAdvancing = false;
};
