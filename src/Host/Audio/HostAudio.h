// Sound output. There is one mixer, which the game uses through SoundKit.h or DirectSound.h. It plays while one of
// these is open. Without a sound card it runs silently, at the same speed.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

constexpr uint32_t kHostAudioRate = 44100;  // frames per second; each has 16 bits for the left and 16 for the right

// Turns on manual mixing, whose results are reproducible to the bit: only HostAudioRender lets the sounds advance. Call
// this before SoundKitCreate or DirectSoundCreate8.
void HostAudioSetManual(bool isManual);
std::vector<int16_t> HostAudioRender(uint32_t frames);

// Records the mixer's output in a WAV file, until it is called with null. Returns false if the file can't be written.
bool HostAudioCaptureTo(const char* path);

// The format of samples, as a WAV file's header describes it.
#pragma pack(push, 2)
struct HostWaveFormat {
    static constexpr HostWaveFormat Pcm16(uint32_t channels, uint32_t rate) {
        return {1, uint16_t(channels), rate, rate * channels * 2, uint16_t(channels * 2), 16, 0};
    }
    // Whether the mixer can play samples in this format.
    constexpr bool IsPlayable() const {
        return (channels == 1 || channels == 2) && rate >= 1000 && rate <= 192000 && *this == Pcm16(channels, rate);
    }
    bool operator==(const HostWaveFormat&) const = default;

    uint16_t tag;  // 1: PCM
    uint16_t channels;
    uint32_t rate;
    uint32_t bytesPerSecond;
    uint16_t blockAlign;
    uint16_t bitsPerSample;
    uint16_t extraSize;
};
#pragma pack(pop)
static_assert(sizeof(HostWaveFormat) == 18);

// A range of a buffer's memory. If it wraps round the buffer's end, `second` is the part at the start.
struct HostAudioRange {
    std::span<uint8_t> first, second;
};
