// Measures how loud a sound is at the moment, smoothed so that a speaker's mouth can follow it. The decoder runs ahead
// of what is heard, so it stores a level for every millisecond, and the game reads these as time passes. The game
// thread and the decode thread may both use a filter.
#pragma once

#include <mutex>
#include <span>
#include <vector>

#include "Engine/Sound/Device/SndDevice.h"

class SndLevelFilter {
public:
    // `ringSize` is the number of levels to store. The sound's size in bytes is always enough.
    void Init(const SndFormat& format, uint32_t ringSize);
    void Process(std::span<const uint8_t> samples);
    float Read(uint32_t elapsedMs);  // 0 to 0.4
    void Rewind();                   // goes back to the sound's beginning

private:
    // Smoothing delays the levels by about 200 ms, so they are read this many ms ahead of the sound.
    static constexpr uint32_t kLead = 200;
    void CloseBlock();

    std::mutex m_mutex;
    std::vector<float> m_ring;  // the levels
    size_t m_read = kLead, m_write = 0;
    // Each block of samples gives one level. It lasts 1 ms, or half as long in stereo. Read counts 1 ms for each level
    // even then, so the levels of a stereo sound lag behind what is heard.
    uint32_t m_blockLength = 0, m_inBlock = 0;
    int32_t m_peak = 0;  // of the current block
    float m_level = 0, m_velocity = 0;
    bool m_hasData = false;
};
