#include "Host/Audio/Reverb.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "Host/Audio/HostAudio.h"

namespace {

// Delays in frames. They are primes, because echoes that coincide would ring.
constexpr uint32_t kLineLengths[] = {1171, 1373, 1619, 1847, 2113, 2381, 2689, 3011};
constexpr uint32_t kDiffuserLengths[] = {149, 401};
constexpr uint32_t kEarlyLeft[] = {0, 467}, kEarlyRight[] = {191, 743};
constexpr float kLongestEarly = 0.3f, kLongestLate = 1;  // seconds; m_input has room for both together

uint32_t Frames(float seconds, float longest) { return uint32_t(std::clamp(seconds, 0.f, longest) * kHostAudioRate); }

// Returns how much of the sound is left after this many frames. 0.001 is the level of -60 dB.
float GainOfPass(uint32_t frames, float decayTime) {
    return std::pow(0.001f, float(frames) / kHostAudioRate / std::max(decayTime, 0.01f));
}

}  // namespace

Reverb::Delay::Delay(uint32_t longest) : m_ring(std::bit_ceil(longest)) {}

void Reverb::SetRoom(const ReverbRoom& room) {
    if (room.level == 0 && m_room.level != 0) *this = Reverb();  // the old room's tail must not sound in the next one
    m_room = room;
    m_earlyFrames = 1 + Frames(room.earlyDelay, kLongestEarly);
    m_lateFrames = m_earlyFrames + Frames(room.lateDelay, kLongestLate);
    for (uint32_t i = 0; i < kLines; ++i) {
        m_lines[i].lowGain = GainOfPass(kLineLengths[i], room.decayTime);
        m_lines[i].highGain = GainOfPass(kLineLengths[i], room.decayTime * room.highDecayRatio);
    }
    // This gain gives long and short tails the same energy.
    float gain = m_lines[kLines / 2].lowGain;     // a line of medium length
    m_tailGain = std::sqrt(1 - gain * gain) / 2;  // 2: each side adds four lines, which doubles the level
}

// Blurs the sound with two all-pass filters, which keep its tone.
float Reverb::Diffuse(float sample) {
    const float feedback = 0.6f * m_room.diffusion;  // all-pass filters usually have 0.5 to 0.7
    for (size_t i = 0; i < m_diffusers.size(); ++i) {
        float old = m_diffusers[i].Ago(kDiffuserLengths[i]), fed = sample + feedback * old;
        m_diffusers[i].Push(fed);
        sample = old - feedback * fed;
    }
    return sample;
}

StereoFrame Reverb::Tail(float sample) {
    float heard[kLines], sum = 0;
    for (uint32_t i = 0; i < kLines; ++i) {
        Line& line = m_lines[i];
        heard[i] = line.tone.Shelve(line.delay.Ago(kLineLengths[i]), line.lowGain, line.highGain);
        sum += heard[i];
    }
    // The feedback is a Householder reflection: each line feeds all lines, and no energy is gained or lost. Each line
    // gets most of its sound from another one. With a shift of 3, this sound passes through all 8 lines before it is
    // back in the first.
    constexpr uint32_t kShift = 3;
    for (uint32_t i = 0; i < kLines; ++i)
        m_lines[i].delay.Push(sample + heard[(i + kShift) % kLines] - sum * 2 / kLines);
    // Each side gets different lines, so that the tail sounds wide.
    return {heard[0] - heard[2] + heard[5] - heard[7], heard[1] - heard[3] + heard[4] - heard[6]};
}

void Reverb::AddTo(std::span<StereoFrame> mix, std::span<const float> sent) {
    if (m_room.level == 0) return;
    const float early = m_room.earlyLevel * 0.7f;  // two reflections at 0.7 have the energy of one at 1
    const float late = m_room.lateLevel * m_tailGain;
    auto reflect = [&](const uint32_t(&taps)[2]) {
        return early * (m_input.Ago(m_earlyFrames + taps[0]) - m_input.Ago(m_earlyFrames + taps[1]));
    };
    for (size_t i = 0; i < mix.size(); ++i) {
        m_input.Push(m_tone.Shelve(sent[i] + kAntiDenormal, m_room.level, m_room.level * m_room.highLevel));
        StereoFrame tail = Tail(Diffuse(m_input.Ago(m_lateFrames)));
        mix[i].left += reflect(kEarlyLeft) + late * tail.left;
        mix[i].right += reflect(kEarlyRight) + late * tail.right;
    }
}
