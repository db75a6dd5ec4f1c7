#include "Client/Agent/AgTimer.h"

#include <algorithm>
#include <optional>

#include "Client/Agent/AgWorld.h"

namespace {

// More firings than this in one millisecond mean an endless loop. The limit grows with the number of entries, because
// many agents wake together.
constexpr uint32_t kMostFirings = 4095;
constexpr uint32_t kMostFiringsEach = 8;

}  // namespace

void AgTimerEntry::Cancel() {
    if (IsQueued()) m_timer->m_queue.Remove(this);
}

void AgTimer::RebaseClock(uint32_t now) {
    // All times change by the same amount, so the queue stays in order.
    for (uint32_t i = 0; i < m_queue.Count(); ++i) m_queue[i]->m_node.priority.due += now - m_now;
    m_now = now;
}

void AgTimer::Schedule(AgTimerEntry& entry, uint32_t due) {
    EdCheck(!TimeBefore()(due, m_now));
    entry.Cancel();
    entry.m_timer = this;
    m_queue.Insert(&entry, AgTimerEntry::SortKey{due, entry.m_tieBreaker});
}

int32_t AgTimer::Advance(uint32_t ms, void (*beforeEachFiring)()) {
    EdCheck(int32_t(ms) >= 0 && !m_isAdvancing);
    m_isAdvancing = true;
    const uint32_t mostFirings = kMostFirings + kMostFiringsEach * m_queue.Count();
    uint32_t firings = 0;
    for (beforeEachFiring(); !m_queue.IsEmpty(); beforeEachFiring()) {
        uint32_t delay = m_queue.First()->Due() - m_now;
        if (delay > ms) break;
        firings = delay ? 0 : firings + 1;
        EdCheck(firings <= mostFirings);
        m_now += delay;
        ms -= delay;
        m_queue.First()->OnDue();
    }
    m_now += ms;
    m_isAdvancing = false;
    return m_queue.IsEmpty() ? -1 : int32_t(m_queue.First()->Due() - m_now);
}

uint32_t AgTimerLongestDelay(uint32_t now, uint32_t due, uint32_t putOffUntil) {
    const bool isDue = !TimeBefore()(now, due);
    const int32_t shortest = isDue ? 0 : 1;
    return uint32_t(std::max(int32_t(putOffUntil - now), shortest));
}

void AgTimerScheduleServer(AgTimerEntry& entry, uint32_t due) { AgGetWorld().server.timer.Schedule(entry, due); }
void AgTimerScheduleClient(AgTimerEntry& entry, uint32_t due) { AgGetWorld().client.timer.Schedule(entry, due); }

void AgTimerScheduleEarliest(AgTimerEntry& entry, uint32_t mask, std::span<const uint32_t> times) {
    std::optional<uint32_t> earliest;
    for (uint32_t i = 0; i < times.size(); ++i)
        if (mask >> i & 1 && (!earliest || TimeBefore()(times[i], *earliest))) earliest = times[i];
    if (!earliest) return entry.Cancel();
    // If the server has set its clock forward, the deadline may have passed. Then the entry is due at once.
    const uint32_t now = AgGetServerTime();
    AgTimerScheduleServer(entry, now + AgTimerLongestDelay(now, *earliest, *earliest));
}
