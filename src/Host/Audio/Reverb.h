// The reverb of a room: a few early reflections, then a tail from a feedback delay network.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

struct StereoFrame {
    float left, right;
};

// Levels are factors, times are in seconds.
struct ReverbRoom {
    float level = 0;  // 0: no reverb
    float highLevel = 1;
    float decayTime = 1;  // until the sound is 60 dB quieter
    float highDecayRatio = 1;
    float earlyLevel = 0, earlyDelay = 0;
    float lateLevel = 0, lateDelay = 0;  // lateDelay: after the early reflections
    float diffusion = 1;
};

constexpr float kAntiDenormal = 1e-12f;  // added to sounds that fade, to avoid denormal numbers, which are slow

// Separates low from high frequencies at about 2 kHz, so that each can have its own level.
struct ToneSplit {
    float Low(float sample) {
        low += 0.25f * (sample - low);
        return low;
    }
    float Shelve(float sample, float lowLevel, float highLevel) {
        float lows = Low(sample);
        return lows * lowLevel + (sample - lows) * highLevel;
    }
    float low = 0;
};

class Reverb {
public:
    void SetRoom(const ReverbRoom& room);
    void AddTo(std::span<StereoFrame> mix, std::span<const float> sent);  // `sent`: the sound that enters the room

private:
    // Keeps the latest samples, at least `longest`. That has to cover the delays in Reverb.cpp.
    class Delay {
    public:
        explicit Delay(uint32_t longest);
        // Returns an earlier sample; 1: the latest.
        float Ago(uint32_t frames) const { return m_ring[(m_at - frames) & (m_ring.size() - 1)]; }
        void Push(float sample) { m_ring[m_at++ & (m_ring.size() - 1)] = sample; }

    private:
        std::vector<float> m_ring;  // its size is a power of two
        uint32_t m_at = 0;          // the number of samples so far; may wrap round
    };
    struct Line {
        Delay delay{4096};
        ToneSplit tone;
        float lowGain = 0, highGain = 0;
    };
    static constexpr uint32_t kLines = 8;

    float Diffuse(float sample);
    StereoFrame Tail(float sample);

    ReverbRoom m_room;
    uint32_t m_earlyFrames = 1, m_lateFrames = 1;
    float m_tailGain = 0;
    ToneSplit m_tone;
    Delay m_input{1 << 16};
    std::array<Delay, 2> m_diffusers{Delay(512), Delay(512)};
    std::array<Line, kLines> m_lines;
};
