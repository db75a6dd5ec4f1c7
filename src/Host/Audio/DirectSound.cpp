#include "Host/Audio/DirectSound.h"

#include <SDL_version.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include "Host/Audio/Mixer.h"

namespace {

ReverbRoom RoomOf(const EaxListener3& eax) {
    return {.level = MixerGainOfMb(float(eax.room)),
            .highLevel = MixerGainOfMb(float(eax.roomHf)),
            .decayTime = eax.decayTime,
            .highDecayRatio = eax.decayHfRatio,
            .earlyLevel = MixerGainOfMb(float(eax.reflections)),
            .earlyDelay = eax.reflectionsDelay,
            .lateLevel = MixerGainOfMb(float(eax.reverb)),
            .lateDelay = eax.reverbDelay,
            .diffusion = eax.environmentDiffusion};
}

// An obstruction weakens the direct sound, an exclusion the reverb, an occlusion both. Each has a level for high
// frequencies, and the share of it that applies to low ones.
MixerPaths PathsOf(const EaxBuffer3& eax) {
    const float direct = float(eax.direct), room = float(eax.room);
    const float obstructed = float(eax.obstruction), excluded = float(eax.exclusion);
    const float occluded = float(eax.occlusion) * eax.occlusionDirectRatio;
    const float roomOccluded = float(eax.occlusion) * eax.occlusionRoomRatio;
    return {.directLow = MixerGainOfMb(direct + obstructed * eax.obstructionLfRatio + occluded * eax.occlusionLfRatio),
            .directHigh = MixerGainOfMb(direct + float(eax.directHf) + obstructed + occluded),
            .roomLow = MixerGainOfMb(room + excluded * eax.exclusionLfRatio + roomOccluded * eax.occlusionLfRatio),
            .roomHigh = MixerGainOfMb(room + float(eax.roomHf) + excluded + roomOccluded)};
}

template <class Properties>
std::optional<Properties> Read(const void* all, size_t size) {
    if (size != sizeof(Properties)) return {};
    Properties properties;
    std::memcpy(&properties, all, size);
    return properties;
}

// A voice's new place, until CommitDeferredSettings applies it.
struct Deferred final : Ds3dBuffer {
    explicit Deferred(MixerVoice& of) : voice(of) {}
    void SetPosition(const Vec3& position) override { place.position = position; }
    void SetMinDistance(float distance) override { place.minDistance = distance; }
    void SetMaxDistance(float distance) override { place.maxDistance = distance; }

    MixerVoice& voice;
    MixerPlace place;
    Link<Deferred> link;  // protected by the mixer's lock
};

class Listener final : public DsListener {
public:
    void SetPosition(const Vec3& position) override { m_deferred.position = position; }
    void SetOrientation(const Vec3& front, const Vec3& top) override {
        m_deferred.front = front;
        m_deferred.top = top;
    }
    void SetDistanceFactor(float) override {}  // only the Doppler effect would need it
    void SetRolloffFactor(float rolloff, bool isDeferred) override {
        auto hold = Mixer::Get().Lock();
        m_deferred.rolloff = rolloff;
        if (!isDeferred) Mixer::Get().listener.rolloff = rolloff;
    }
    DsResult CommitDeferredSettings() override {
        auto hold = Mixer::Get().Lock();
        Mixer::Get().listener = m_deferred;
        for (Deferred* deferred : places) deferred->voice.place = deferred->place;
        return kDsOk;
    }

    List<Deferred, &Deferred::link> places;

private:
    MixerListener m_deferred;
};

// A sound, or the primary buffer, which is the mixer's output: it gives access to the listener, and its own samples are
// never played.
class Buffer final : public DsBuffer, public DsPropertySet {
public:
    Buffer(Listener& listener, uint32_t flags, std::shared_ptr<MixerBuffer> samples)
        : m_listener(listener), m_flags(flags), m_voice(std::move(samples)) {
        if (!Query3d()) return;
        auto hold = m_mixer.Lock();
        m_deferred.place.isSilentBeyond = flags & kDsMuteAtMaxDistance;
        listener.places.InsertLast(&m_deferred);
    }
    Buffer* Duplicate() const { return new Buffer(m_listener, m_flags, m_voice.buffer); }

    void AddRef() override { ++m_references; }
    uint32_t Release() override {
        uint32_t remaining = --m_references;
        if (!remaining) delete this;
        return remaining;
    }
    DsListener* QueryListener() override { return Has(kDsPrimary) && Has(kDs3d) ? &m_listener : nullptr; }
    Ds3dBuffer* Query3d() override { return !Has(kDsPrimary) && Has(kDs3d) ? &m_deferred : nullptr; }
    DsPropertySet* QueryProperties() override { return Query3d() && Has(kDsInHardware) ? this : nullptr; }

    DsBufferCaps GetCaps() override { return {m_flags, m_voice.buffer->Bytes()}; }
    HostWaveFormat GetFormat() override { return m_voice.buffer->format; }
    DsResult SetFormat(const HostWaveFormat& format) override {
        return Has(kDsPrimary) && format == GetFormat() ? kDsOk : kDsFailed;
    }
    DsResult GetStatus(bool& isPlaying) override {
        return Control(kAnyBuffer, [&] { isPlaying = m_voice.IsPlaying(); });
    }
    DsResult GetCurrentPosition(uint32_t& bytes) override {
        return Control(kAnyBuffer, [&] { bytes = m_voice.BytePosition(); });
    }
    DsResult Lock(uint32_t offset, uint32_t bytes, HostAudioRange& range) override {
        std::optional<HostAudioRange> locked = m_voice.buffer->Range(offset, bytes);
        range = locked.value_or(HostAudioRange());
        return locked ? kDsOk : kDsFailed;
    }
    DsResult Unlock(const HostAudioRange&) override {
        return Control(kAnyBuffer, [] {});  // taking the lock lets the mixer's thread see the new samples
    }
    DsResult Restore() override { return kDsOk; }
    DsResult Play(bool isLooping) override {
        return Control(kAnyBuffer, [&] {
            m_voice.passesLeft = isLooping ? kMixerForEver : 0;
            if (Has(kDsPrimary) || m_voice.IsPlaying()) return;
            // A sound that starts gets its new place immediately. Otherwise, it would begin at its old place.
            if (Query3d()) m_voice.place = m_deferred.place;
            m_mixer.Play(m_voice);
        });
    }
    DsResult SetVolume(int32_t mb) override {
        return Control(kDsVolume, [&] { m_voice.gain = MixerGainOfMb(float(mb)); });
    }
    DsResult SetPan(int32_t mb) override {
        return Control(kDsPan, [&] {
            const int32_t left = -std::max(mb, 0), right = std::min(mb, 0);  // levels; the louder side has 0
            m_voice.pan = {MixerGainOfMb(float(left)), MixerGainOfMb(float(right))};
        });
    }
    DsResult SetFrequency(uint32_t hz) override {
        return Control(kDsFrequency, [&] { m_voice.rate = float(hz); });
    }

private:
    ~Buffer() override {
        auto hold = m_mixer.Lock();
        m_voice.link.Unlink();
        m_deferred.link.Unlink();
    }

    bool QuerySupport(EaxSet set) override { return set == EaxSet::kListener3 || set == EaxSet::kBuffer3; }
    DsResult Set(EaxSet set, const void* all, size_t size) override {
        if (auto room = Read<EaxListener3>(all, size); room && set == EaxSet::kListener3)
            return Control(kAnyBuffer, [&] { m_mixer.reverb.SetRoom(RoomOf(*room)); });
        if (auto paths = Read<EaxBuffer3>(all, size); paths && set == EaxSet::kBuffer3)
            return Control(kAnyBuffer, [&] { m_voice.paths = PathsOf(*paths); });
        return kDsFailed;
    }

    static constexpr uint32_t kAnyBuffer = 0;  // for Control: the change needs no flags

    bool Has(uint32_t flags) const { return (m_flags & flags) == flags; }
    // Makes a change, or fails if the buffer was created without the flags for it.
    template <class Change>
    DsResult Control(uint32_t neededFlags, Change change) {
        if (!Has(neededFlags)) return kDsFailed;
        auto hold = m_mixer.Lock();
        change();
        return kDsOk;
    }

    Mixer& m_mixer = Mixer::Get();
    Listener& m_listener;
    const uint32_t m_flags;
    std::atomic<uint32_t> m_references = 1;
    MixerVoice m_voice;
    Deferred m_deferred{m_voice};
};

class MixerDirectSound final : public DirectSound {
public:
    std::vector<DsDriverInfo> Enumerate() override {
        SDL_version version;
        SDL_GetVersion(&version);
        uint64_t number = uint64_t(version.major) << 48 | uint64_t(version.minor) << 32 | version.patch << 16;
        return {{.name = MixerDriverName(), .module = "libSDL2", .maker = "SDL", .version = number, .isDefault = true}};
    }
    DsResult SetCooperativeLevel(void*, DsCooperation) override { return kDsOk; }
    DsSpeakers GetSpeakerConfig() override { return DsSpeakers::kStereo; }
    void SetSpeakerConfig(DsSpeakers) override {}

    DsResult CreateSoundBuffer(const DsBufferDescriptor& descriptor, DsBuffer*& buffer) override {
        constexpr HostWaveFormat kOutput = HostWaveFormat::Pcm16(2, kHostAudioRate);
        constexpr uint32_t kOneFrame = kOutput.blockAlign;  // enough for the primary buffer, which is never played
        auto samples = descriptor.flags & kDsPrimary ? MixerBuffer::Create(kOutput, kOneFrame)
                                                     : MixerBuffer::Create(descriptor.format, descriptor.bytes);
        if (!samples) return kDsFailed;
        buffer = new Buffer(m_listener, descriptor.flags, std::move(samples));
        return kDsOk;
    }
    DsResult DuplicateSoundBuffer(DsBuffer& original, DsBuffer*& buffer) override {
        buffer = static_cast<Buffer&>(original).Duplicate();
        return kDsOk;
    }

private:
    MixerOutput m_output;  // the mixer runs while this exists
    Listener m_listener;
};

}  // namespace

std::unique_ptr<DirectSound> DirectSoundCreate8() { return std::make_unique<MixerDirectSound>(); }
