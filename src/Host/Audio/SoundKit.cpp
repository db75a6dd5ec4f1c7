#include "Host/Audio/SoundKit.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "Host/Audio/Mixer.h"

namespace {

constexpr int32_t kDrivers = 2;  // kKitPrimaryDriver, and the mixer under its own name
constexpr int32_t kReportedChannels = 256;

class MixerKit final : public SoundKit {
public:
    ~MixerKit() override {
        auto hold = m_mixer.Lock();  // the mixer's thread may be playing these
        m_channels.clear();
    }

    bool GetNumDrivers(int32_t& count) override {
        count = kDrivers;
        return true;
    }
    bool GetDriverInfo(int32_t driver, std::string& name) override {
        name = driver == 0 ? kKitPrimaryDriver : MixerDriverName();
        return driver >= 0 && driver < kDrivers;
    }
    bool GetDriverCaps(int32_t driver, KitDriverCaps& caps) override {
        caps = {0, kHostAudioRate, kHostAudioRate, KitSpeakerMode::kStereo};
        return driver >= 0 && driver < kDrivers;
    }
    // The mixer has none of these settings, so these calls do nothing.
    bool SetSoftwareChannels(int32_t) override { return true; }
    bool SetSpeakerMode(KitSpeakerMode) override { return true; }
    bool SetDspBufferSize(uint32_t, int32_t) override { return true; }
    bool SetOutput(KitOutputApi) override { return true; }
    bool Init(int32_t) override { return true; }

    bool GetHardwareChannels(int32_t& flat, int32_t& placed) override {
        flat = placed = kReportedChannels;
        return true;
    }
    bool Update() override {
        auto hold = m_mixer.Lock();
        std::erase_if(m_channels, [](const auto& channel) { return !channel.second.IsPlaying(); });
        return true;
    }
    bool Set3dSettings(float, float, float rolloff) override {
        auto hold = m_mixer.Lock();
        m_mixer.listener.rolloff = rolloff;
        return true;
    }
    bool Set3dListenerAttributes(const Vec3& position, const Vec3& front, const Vec3& up) override {
        auto hold = m_mixer.Lock();
        m_mixer.listener = {position, front, up, m_mixer.listener.rolloff};
        return true;
    }

    KitSound CreateSound(const void* data, uint32_t bytes, uint32_t mode, const HostWaveFormat& format) override {
        std::shared_ptr<MixerBuffer> buffer = MixerBuffer::Create(format, bytes);
        if (!buffer) return KitSound::kNone;
        if (data) std::memcpy(buffer->samples.data(), data, buffer->Bytes());
        const auto sound = KitSound(++m_lastNumber);
        m_sounds.emplace(sound, Sound{buffer, mode});
        return sound;
    }
    bool SoundLock(KitSound sound, uint32_t offset, uint32_t bytes, HostAudioRange& range) override {
        auto found = m_sounds.find(sound);
        if (found == m_sounds.end()) return false;
        std::optional<HostAudioRange> locked = found->second.buffer->Range(offset, bytes);
        range = locked.value_or(HostAudioRange());
        return locked.has_value();
    }
    bool SoundUnlock(KitSound sound, const HostAudioRange&) override {
        auto hold = m_mixer.Lock();  // taking the lock lets the mixer's thread see the new samples
        return m_sounds.contains(sound);
    }
    bool SoundRelease(KitSound sound) override { return m_sounds.erase(sound) != 0; }

    KitChannel PlaySound(KitSound sound, bool isPaused) override {
        auto found = m_sounds.find(sound);
        if (found == m_sounds.end()) return KitChannel::kNone;
        const auto& [buffer, mode] = found->second;
        auto hold = m_mixer.Lock();
        const auto channel = KitChannel(++m_lastNumber);
        MixerVoice& voice = m_channels.emplace(channel, buffer).first->second;
        voice.isPaused = isPaused;
        voice.passesLeft = mode & kKitLoop ? kMixerForEver : 0;
        if (mode & kKit3d) voice.place.emplace();
        m_mixer.Play(voice);
        return channel;
    }
    bool ChannelStop(KitChannel channel) override {
        return With(channel, [](MixerVoice& voice) { voice.link.Unlink(); });
    }
    bool ChannelSetPaused(KitChannel channel, bool isPaused) override {
        return With(channel, [&](MixerVoice& voice) { voice.isPaused = isPaused; });
    }
    bool ChannelIsPlaying(KitChannel channel) override {
        return With(channel, [](MixerVoice&) {});  // fails if the channel has ended
    }
    bool ChannelGetPosition(KitChannel channel, uint32_t& bytes) override {
        return With(channel, [&](MixerVoice& voice) { bytes = voice.BytePosition(); });
    }
    bool ChannelSetLoopCount(KitChannel channel, int32_t count) override {
        return With(channel, [&](MixerVoice& voice) { voice.passesLeft = std::max(count, kMixerForEver); });
    }
    bool ChannelSetFrequency(KitChannel channel, float hz) override {
        return With(channel, [&](MixerVoice& voice) { voice.rate = hz; });
    }
    bool ChannelSetPan(KitChannel channel, float pan) override {
        return With(channel, [&](MixerVoice& voice) { voice.pan = {std::min(1.f, 1 - pan), std::min(1.f, 1 + pan)}; });
    }
    bool ChannelSetVolume(KitChannel channel, float volume) override {
        return With(channel, [&](MixerVoice& voice) { voice.gain = volume; });
    }
    bool ChannelSet3dMinMaxDistance(KitChannel channel, float min, float max) override {
        return With(channel, [&](MixerVoice& voice) {
            if (voice.place) voice.place = {voice.place->position, min, max};
        });
    }
    bool ChannelSet3dAttributes(KitChannel channel, const Vec3& position) override {
        return With(channel, [&](MixerVoice& voice) {
            if (voice.place) voice.place->position = position;
        });
    }

private:
    struct Sound {
        std::shared_ptr<MixerBuffer> buffer;
        uint32_t mode;
    };

    // Changes or reads a channel's voice. Returns false if the channel has ended.
    template <class Change>
    bool With(KitChannel channel, Change change) {
        auto hold = m_mixer.Lock();
        auto found = m_channels.find(channel);
        if (found == m_channels.end() || !found->second.IsPlaying()) return false;
        change(found->second);
        return true;
    }

    Mixer& m_mixer = Mixer::Get();
    MixerOutput m_output;  // the mixer runs while this exists
    uint64_t m_lastNumber = 0;
    std::map<KitSound, Sound> m_sounds;
    std::map<KitChannel, MixerVoice> m_channels;
};

}  // namespace

std::unique_ptr<SoundKit> SoundKitCreate() { return std::make_unique<MixerKit>(); }
