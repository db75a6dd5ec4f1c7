// Sound output. There is one mixer, which the game uses through SoundKit.h or DirectSound.h. The mixer runs while one
// of these two is open. Without a sound card it runs silently, at the same speed.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The number of audio frames per second. Each audio frame has 16 bits for the left side and 16 for the right.
constexpr uint32_t kHostAudioRate = 44100;

// Turns on manual mixing, whose results are the same to the last bit on each run: only HostAudioRender lets the sounds
// advance. Call this before SoundKitCreate or DirectSoundCreate8.
void HostAudioSetManual(bool isManual);
std::vector<int16_t> HostAudioRender(uint32_t frames);

// From now on, everything that is mixed is also written to a WAV file, until the next call with null. Returns false if
// the file can't be written.
bool HostAudioCapture(const char* path);

// The format of samples, in the form of a WAV file's header.
#pragma pack(push, 2)
struct HostWaveFormat {
    static constexpr HostWaveFormat Pcm16(uint32_t channels, uint32_t rate) {
        return {1, uint16_t(channels), rate, rate * channels * 2, uint16_t(channels * 2), 16, 0};
    }
    // Returns whether the mixer can play samples in this format.
    constexpr bool IsPlayable() const {
        return (channels == 1 || channels == 2) && rate >= 1000 && rate <= 192000 && *this == Pcm16(channels, rate);
    }
    bool operator==(const HostWaveFormat&) const = default;

    uint16_t tag;
    uint16_t channels;
    uint32_t rate;
    uint32_t bytesPerSecond;
    uint16_t blockAlign;
    uint16_t bitsPerSample;
    uint16_t extraSize;
};
#pragma pack(pop)
static_assert(sizeof(HostWaveFormat) == 18);

// A range of a buffer's memory. If the range goes beyond the end of the buffer, `second` is the rest at the start.
struct HostAudioRange {
    std::span<uint8_t> first, second;
};
