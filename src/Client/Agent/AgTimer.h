// The clocks of the agent world, and timers that wait for them. Agents are timers, and so is everything else that
// depends on the server's time.
//
//     struct Reservation : AgTimerEntry {
//         void OnDue() override { Cancel(), ...; }
//     };
//     AgTimerScheduleServer(reservation, AgGetServerTime() + 5000);
#pragma once

#include <span>

#include "Base/rtl/PriQ.h"

class AgTimer;

class AgTimerEntry {
public:
    // If several entries are due together, the one with the lowest tie-breaker fires first.
    explicit AgTimerEntry(uint32_t tieBreaker = 0) : m_tieBreaker(tieBreaker) {}
    AgTimerEntry(const AgTimerEntry&) = delete;
    virtual ~AgTimerEntry() { Cancel(); }

    // Called when the clock reaches the due time. OnDue() must schedule the entry again, cancel it or delete it.
    virtual void OnDue() = 0;

    bool IsQueued() const { return m_node.IsQueued(); }
    uint32_t Due() const {
        EdCheck(IsQueued());
        return m_node.priority.due;
    }
    void Cancel();

private:
    friend AgTimer;
    struct SortKey {
        uint32_t due, tieBreaker;
    };
    PriQNode<AgTimerEntry, SortKey> m_node;
    AgTimer* m_timer = nullptr;
    uint32_t m_tieBreaker;
};

// Returns the ms until `putOffUntil`, the latest time for an event that is due at `due`. For an event that can't be put
// off, both are the same. The result is at least 1 if the event isn't due yet: with 0, its entry would fire at once,
// find nothing to do, and so on without end. (If the server has set its clock by half of its range, `putOffUntil - now`
// is negative even then.)
uint32_t AgTimerLongestDelay(uint32_t now, uint32_t due, uint32_t putOffUntil);

// `due` must not be in the past.
void AgTimerScheduleServer(AgTimerEntry& entry, uint32_t due);
void AgTimerScheduleClient(AgTimerEntry& entry, uint32_t due);
// Schedules the entry for the earliest of several deadlines on the server's clock: those of `times` whose bits are set
// in `mask`. If there are none, the entry is cancelled.
void AgTimerScheduleEarliest(AgTimerEntry& entry, uint32_t mask, std::span<const uint32_t> times);

class AgTimer {
public:
    uint32_t Now() const { return m_now; }
    void RebaseClock(uint32_t now);  // queued entries keep their delays
    void Schedule(AgTimerEntry& entry, uint32_t due);

    // Advances the clock, and fires each entry at its due time. Calls `beforeEachFiring` before each firing and at the
    // end. Returns the ms until the next entry is due, or -1 if the queue is empty.
    int32_t Advance(uint32_t ms, void (*beforeEachFiring)());

private:
    friend AgTimerEntry;
    struct Before {
        bool operator()(AgTimerEntry::SortKey a, AgTimerEntry::SortKey b) const {
            return a.due == b.due ? a.tieBreaker < b.tieBreaker : TimeBefore()(a.due, b.due);
        }
    };
    PriQ<AgTimerEntry, &AgTimerEntry::m_node, Before> m_queue;
    uint32_t m_now = 0;
    bool m_isAdvancing = false;
};
