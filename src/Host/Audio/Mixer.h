// The mixer behind SoundKit.h and DirectSound.h. Its lock protects the voices and the mixing, but not the buffers'
// samples. A voice's position says how far it has been mixed, so a stream can overwrite its buffer up to there.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "Base/rtl/List.h"
#include "Base/rtl/RtlMath.h"
#include "Host/Audio/HostAudio.h"
#include "Host/Audio/Reverb.h"

struct MixerBuffer {
    // The new buffer is silent. Returns null if the format or the size can't be played.
    static std::shared_ptr<MixerBuffer> Create(const HostWaveFormat& format, uint32_t bytes);
    uint32_t Frames() const { return uint32_t(samples.size() / format.channels); }
    uint32_t Bytes() const { return uint32_t(samples.size() * sizeof(int16_t)); }
    std::optional<HostAudioRange> Range(uint32_t offset, uint32_t bytes);

    HostWaveFormat format;
    std::vector<int16_t> samples;
};

struct MixerPlace {
    Vec3 position = {};
    float minDistance = 1, maxDistance = 1e9f;
    bool isSilentBeyond = false;
};

struct MixerListener {
    Vec3 position = {}, front = {0, 1, 0}, top = {0, 0, -1};
    float rolloff = 1;
};

// How much of a voice reaches the ear directly, and how much goes into the room's reverb, for low and for high
// frequencies.
struct MixerPaths {
    float directLow = 1, directHigh = 1;
    float roomLow = 0, roomHigh = 0;
    bool operator==(const MixerPaths&) const = default;
};

constexpr int32_t kMixerForEver = -1;

struct MixerVoice {
    explicit MixerVoice(std::shared_ptr<MixerBuffer> of) : buffer(std::move(of)), rate(float(buffer->format.rate)) {}
    bool IsPlaying() const { return link.IsLinked(); }
    uint32_t BytePosition() const { return uint32_t(position >> 32) * buffer->format.blockAlign; }

    const std::shared_ptr<MixerBuffer> buffer;
    uint64_t position = 0;  // in frames, with 32 bits of fraction
    float rate;             // frames per second
    float gain = 1;
    StereoFrame pan = {1, 1};
    int32_t passesLeft = 0;  // how often the sound starts again after this pass; or kMixerForEver
    bool isPaused = false;
    std::optional<MixerPlace> place;  // none: the listener's place doesn't matter
    MixerPaths paths;

    // The mixer's own data about the voice.
    Link<MixerVoice> link;
    std::optional<StereoFrame> lastGains;
    ToneSplit tone;
};

class Mixer {
public:
    static Mixer& Get();

    // Hold the lock for everything below, and while you change or destroy a voice.
    [[nodiscard]] std::unique_lock<std::mutex> Lock() { return std::unique_lock(m_mutex); }
    void Play(MixerVoice& voice) { m_voices.InsertLast(&voice); }  // until its last pass has ended
    void Mix(std::span<int16_t> out);

    MixerListener listener;
    Reverb reverb;

private:
    void MixBlock(std::span<int16_t> out);

    std::mutex m_mutex;
    List<MixerVoice, &MixerVoice::link> m_voices;
};

// The mixer runs while one of these exists. The first one resets the listener and the reverb.
class MixerOutput {
public:
    MixerOutput();
    MixerOutput(const MixerOutput&) = delete;
    ~MixerOutput();
};
std::string MixerDriverName();  // "SDL", and the driver in use

float MixerGainOfMb(float mb);  // `mb`: a level in millibels; -10000 and below: 0
