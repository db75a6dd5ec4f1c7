// What the loudspeakers play: one mixer, which the game reaches through either of its faces, SoundKit.h or
// DirectSound.h. It sounds while one of them is open. Without a sound card it runs unheard, at the same pace.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

constexpr uint32_t kHostAudioRate = 44100;  // frames a second, of 16 bits for the left and the right

// Mixing by hand, with results that repeat to the bit. Choose it before a face is opened: then only HostAudioRender
// moves the voices on.
void HostAudioSetManual(bool isManual);
std::vector<int16_t> HostAudioRender(uint32_t frames);

// Copies all that is mixed from now on into a WAV file; null completes it. False: it can't be written.
bool HostAudioCapture(const char* path);

// Samples as a wave file describes them.
#pragma pack(push, 2)
struct HostWaveFormat {
    static constexpr HostWaveFormat Pcm16(uint32_t channels, uint32_t rate) {
        return {1, uint16_t(channels), rate, rate * channels * 2, uint16_t(channels * 2), 16, 0};
    }
    // Whether the mixer can play it.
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

// A range of a buffer's own memory. It has a second piece where it goes round the buffer's end.
struct HostAudioRange {
    std::span<uint8_t> first, second;
};
