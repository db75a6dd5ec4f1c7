#include "Host/Audio/Mixer.h"

#include <algorithm>
#include <cmath>

namespace {

// The mixer fills blocks of this length. A change of volume is spread over a block, because sudden changes click.
constexpr uint32_t kBlockFrames = 256;
constexpr float kOneFrame = 0x1p32f;  // one frame, in the unit of MixerVoice::position

struct Heard {
    StereoFrame gains;
    float roomGain;
};

Heard Hear(const MixerVoice& voice, const MixerListener& listener) {
    if (!voice.place) return {{voice.gain * voice.pan.left, voice.gain * voice.pan.right}, voice.gain};
    const MixerPlace& place = *voice.place;
    const Vec3 way = place.position - listener.position;
    const float distance = Vec3Length(way);
    if (!std::isfinite(distance) || (place.isSilentBeyond && distance > place.maxDistance)) return {};

    const float nearest = std::fmax(place.minDistance, 1e-3f);  // above 0, to divide by it
    const float beyond = std::fmax(std::fmin(distance, place.maxDistance) - nearest, 0.f);
    // With a rolloff of 1, twice the distance halves the volume.
    const float reached = 1 / (1 + listener.rolloff * beyond / nearest), gain = voice.gain * reached;
    const Vec3 right = Vec3Cross(listener.top, listener.front);
    float side = Vec3Dot(right, way) / (Vec3Length(right) * distance);
    side = std::isfinite(side) ? std::clamp(side, -1.f, 1.f) : 0;  // 0: the voice is where the listener is
    // The ear that is turned away hears less.
    return {{gain * std::min(1.f, std::sqrt(1 - side)), gain * std::min(1.f, std::sqrt(1 + side))},
            voice.gain * std::sqrt(reached)};  // reverb fades less with distance than direct sound does
}

// Converts the voice's next frames to the mixer's rate. Returns how many there are: fewer than `out` can hold if the
// voice has ended.
template <uint32_t kChannels>
size_t Resample(MixerVoice& voice, std::span<StereoFrame> out) {
    const int16_t* samples = voice.buffer->samples.data();
    const uint32_t frames = voice.buffer->Frames();
    const uint64_t end = uint64_t(frames) << 32;
    // These limits are wider than those of formats, because the pitch changes the rate. With a rate of 0, a sound would
    // never end. fmax also replaces a rate that isn't a number.
    constexpr float kSlowest = 100, kFastest = 4e5f;
    const float rate = std::fmin(std::fmax(voice.rate, kSlowest), kFastest);
    const auto step = uint64_t(double(rate) / kHostAudioRate * kOneFrame);
    uint64_t position = voice.position;
    size_t done = 0;
    while (done < out.size() && position < end) {
        const auto at = uint32_t(position >> 32);
        uint32_t next = at + 1;
        if (next == frames) next = voice.passesLeft ? 0 : at;
        const float share = float(uint32_t(position)) / kOneFrame;
        auto between = [&](uint32_t channel) {
            float from = samples[at * kChannels + channel];
            return from + share * (samples[next * kChannels + channel] - from);
        };
        out[done++] = {between(0), between(kChannels - 1)};  // mono: the same twice
        position += step;
        if (position >= end && voice.passesLeft) {
            position %= end;
            if (voice.passesLeft != kMixerForEver) --voice.passesLeft;
        }
    }
    voice.position = position;
    if (position >= end) {
        voice.position = 0;
        voice.link.Unlink();
    }
    return done;
}

// Splits a voice into direct sound, which replaces `frames`, and reverb, which is added to `sent`. Only voices with a
// place need this, and these are mono.
void ApplyPaths(MixerVoice& voice, float roomGain, std::span<StereoFrame> frames, float* sent) {
    const MixerPaths& paths = voice.paths;
    for (size_t i = 0; i < frames.size(); ++i) {
        const float sample = frames[i].left;
        const float low = voice.tone.Low(sample + kAntiDenormal), high = sample - low;
        sent[i] += roomGain * (low * paths.roomLow + high * paths.roomHigh);
        frames[i].left = frames[i].right = low * paths.directLow + high * paths.directHigh;
    }
}

int16_t Clip(float sample) { return int16_t(std::lrint(std::fmin(std::fmax(sample, -32768.f), 32767.f))); }

}  // namespace

float MixerGainOfMb(float mb) { return mb <= -10000 ? 0 : std::pow(10.f, mb / 2000); }

std::shared_ptr<MixerBuffer> MixerBuffer::Create(const HostWaveFormat& format, uint32_t bytes) {
    if (!format.IsPlayable() || bytes < format.blockAlign) return nullptr;
    return std::make_shared<MixerBuffer>(
        MixerBuffer{format, std::vector<int16_t>(bytes / format.blockAlign * format.channels)});
}

std::optional<HostAudioRange> MixerBuffer::Range(uint32_t offset, uint32_t bytes) {
    if (offset >= Bytes() || bytes > Bytes()) return {};
    std::span all(reinterpret_cast<uint8_t*>(samples.data()), Bytes());
    const uint32_t first = std::min(bytes, Bytes() - offset);
    return HostAudioRange{all.subspan(offset, first), all.first(bytes - first)};
}

Mixer& Mixer::Get() {
    static Mixer* s_mixer = new Mixer;  // never destroyed: the output's thread may outlive main()
    return *s_mixer;
}

void Mixer::Mix(std::span<int16_t> out) {
    for (size_t at = 0; at < out.size(); at += 2 * kBlockFrames)
        MixBlock(out.subspan(at, std::min<size_t>(2 * kBlockFrames, out.size() - at)));
}

void Mixer::MixBlock(std::span<int16_t> out) {
    const size_t count = out.size() / 2;
    StereoFrame mix[kBlockFrames] = {}, scratch[kBlockFrames];
    float sent[kBlockFrames] = {};
    for (MixerVoice* voice : m_voices) {
        if (voice->isPaused) continue;
        std::span frames(scratch, count);
        const bool isMono = voice->buffer->format.channels == 1;
        const size_t length = isMono ? Resample<1>(*voice, frames) : Resample<2>(*voice, frames);
        frames = frames.first(length);
        const Heard heard = Hear(*voice, listener);
        if (voice->paths != MixerPaths()) ApplyPaths(*voice, heard.roomGain, frames, sent);

        // Loops fade in, because they may begin in the middle of a wave. Other sounds keep their attack.
        const StereoFrame first = voice->passesLeft == kMixerForEver ? StereoFrame{} : heard.gains;
        const StereoFrame from = voice->lastGains.value_or(first);
        const StereoFrame slope = {(heard.gains.left - from.left) / float(count),
                                   (heard.gains.right - from.right) / float(count)};
        voice->lastGains = heard.gains;
        for (int i = 0; i < int(frames.size()); ++i) {  // an int becomes a float faster than a size_t
            mix[i].left += frames[i].left * (from.left + slope.left * float(i));
            mix[i].right += frames[i].right * (from.right + slope.right * float(i));
        }
    }
    reverb.AddTo({mix, count}, sent);
    for (size_t i = 0; i < count; ++i) {
        out[2 * i] = Clip(mix[i].left);
        out[2 * i + 1] = Clip(mix[i].right);
    }
}
