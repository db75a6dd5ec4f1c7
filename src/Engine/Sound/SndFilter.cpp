#include "Engine/Sound/SndFilter.h"

#include <algorithm>
#include <cstdlib>

#include "Base/rtl/ByteCursor.h"

void SndLevelFilter::Init(const SndFormat& format, uint32_t ringSize) {
    std::lock_guard hold(m_mutex);
    m_ring.assign(std::max(ringSize, 256u), 0);  // longer than kLead
    m_read = kLead;
    m_write = m_inBlock = 0;
    m_blockLength = format.rate / 1000;
}

// Smooths the peaks: the level follows them like a mass that accelerates upwards faster than downwards.
void SndLevelFilter::CloseBlock() {
    // A loud sound would reach 0.9, but the level stops at kHighest.
    constexpr float kLevelPerUnit = 0.9f / 32768, kHighest = 0.4f;
    constexpr float kMostDownwards = -0.00004f, kMostUpwards = 0.00009f;
    const float target = float(m_peak) * kLevelPerUnit;
    m_velocity += std::clamp(target - m_level - m_velocity, kMostDownwards, kMostUpwards);
    m_level += m_velocity;
    if (m_level < 0 || m_level > kHighest) m_velocity = 0;
    m_ring[m_write] = m_level = std::clamp(m_level, 0.f, kHighest);
    m_write = (m_write + 1) % m_ring.size();
    m_inBlock = m_peak = 0;
}

void SndLevelFilter::Process(std::span<const uint8_t> samples) {
    std::lock_guard hold(m_mutex);
    for (int16_t sample; ByteCursorTake(samples, sample); ++m_inBlock) {
        if (m_inBlock >= m_blockLength) CloseBlock();
        m_peak = std::max(m_peak, std::abs(sample));
    }
    m_hasData = true;
}

float SndLevelFilter::Read(uint32_t elapsedMs) {
    std::lock_guard hold(m_mutex);
    if (!elapsedMs || !m_hasData) return m_level;  // the newest level, not the one at m_read
    const size_t unread = (m_write + m_ring.size() - m_read) % m_ring.size();
    const float level = unread ? m_ring[m_read] : 0;
    m_read = (m_read + std::min<size_t>(elapsedMs, unread)) % m_ring.size();
    return level;
}

void SndLevelFilter::Rewind() {
    std::lock_guard hold(m_mutex);
    m_read = kLead;
}
