// Measures the traffic of all connections.
#include "Base/rtl/Lock.h"
#include "Base/rtl/Time.h"
#include "Net/Msg/MsgConn.h"

namespace {

constexpr uint32_t kIntervalMs = 512;   // a power of 2
constexpr uint32_t kLookBackMs = 4096;  // how far back the measured traffic begins

OsCriticalSection s_lock;
MsgRate s_rates[2];

uint32_t StartOfInterval(uint32_t now) { return now & ~(kIntervalMs - 1); }

}  // namespace

void MsgRate::Add(uint32_t now, uint32_t bytes) {
    if (Bucket last = m_buckets[m_current]; !last.isUsed || last.start != StartOfInterval(now)) {
        m_current = (m_current + 1) % m_buckets.size();
        m_buckets[m_current] = {.start = StartOfInterval(now), .total = last.total, .isUsed = true};
    }
    m_buckets[m_current].total += bytes;
}

uint32_t MsgRate::Get(uint32_t now) const {
    // Compares the current total with the oldest one that isn't too old.
    for (uint32_t i = 1; i < m_buckets.size(); ++i) {
        const Bucket& bucket = m_buckets[(m_current + i) % m_buckets.size()];
        uint32_t age = StartOfInterval(now) - bucket.start;
        if (!bucket.isUsed || age > kLookBackMs) continue;
        uint64_t bytes = m_buckets[m_current].total - bucket.total;
        return age ? uint32_t(bytes * 1000 / age) : 0;
    }
    return 0;
}

void MsgPerfAdd(MsgTraffic direction, uint32_t bytes) {
    OsLockGuard hold(s_lock);
    s_rates[uint32_t(direction)].Add(TimeGetMs(), bytes);
}

uint32_t MsgPerfGetRate(MsgTraffic direction) {
    OsLockGuard hold(s_lock);
    return s_rates[uint32_t(direction)].Get(TimeGetMs());
}
