// The mixer as a sound kit, which the game can use instead of DirectSound. Sounds hold samples, and playing a sound
// takes a channel. Calls return whether they succeeded. Only one thread at a time may call them.
#pragma once

#include <memory>
#include <string>

#include "Base/rtl/RtlMath.h"
#include "Host/Audio/HostAudio.h"

enum class KitSpeakerMode { kRaw, kMono, kStereo, kQuad, kSurround, k5Point1, k7Point1 };
enum class KitOutputApi { kWinMm = 7, kAsio = 10 };  // the game asks for no other kinds

enum KitCaps : uint32_t {
    kKitEmulated = 0x2,
    kKitEax2 = 0x100,
    kKitEax3 = 0x200,
    kKitEax4 = 0x400,
};
struct KitDriverCaps {
    uint32_t caps = 0;
    int32_t minFrequency = 0, maxFrequency = 0;
    KitSpeakerMode speakerMode = KitSpeakerMode::kStereo;
    bool operator==(const KitDriverCaps&) const = default;
};
constexpr char kKitPrimaryDriver[] = "Primary Sound Driver";  // stands for the driver that the player has chosen

enum KitMode : uint32_t {
    kKitLoopOff = 0x1,
    kKitLoop = 0x2,
    kKit2d = 0x8,
    kKit3d = 0x80010,          // two bits: 3D, and placed in the world instead of relative to the listener
    kKitRawInMemory = 0x1840,  // samples without a header, in memory, for the software mixer
};

// Handles are never reused. Once a channel has played to its end, all calls for it return false.
enum class KitSound : uint64_t { kNone };
enum class KitChannel : uint64_t { kNone };

class SoundKit {
public:
    virtual ~SoundKit() = default;

    virtual bool GetNumDrivers(int32_t& count) = 0;
    virtual bool GetDriverInfo(int32_t driver, std::string& name) = 0;
    virtual bool GetDriverCaps(int32_t driver, KitDriverCaps& caps) = 0;
    virtual bool SetSoftwareChannels(int32_t count) = 0;
    virtual bool SetSpeakerMode(KitSpeakerMode mode) = 0;
    virtual bool SetDspBufferSize(uint32_t frames, int32_t buffers) = 0;
    virtual bool SetOutput(KitOutputApi api) = 0;
    virtual bool Init(int32_t channels) = 0;

    virtual bool GetHardwareChannels(int32_t& flat, int32_t& placed) = 0;  // for 2D and for 3D sounds
    virtual bool Update() = 0;
    virtual bool Set3dSettings(float dopplerScale, float metresPerUnit, float rolloff) = 0;
    virtual bool Set3dListenerAttributes(const Vec3& position, const Vec3& front, const Vec3& up) = 0;

    // Without `data`, the sound is silent.
    virtual KitSound CreateSound(const void* data, uint32_t bytes, uint32_t mode, const HostWaveFormat& format) = 0;
    virtual bool SoundLock(KitSound sound, uint32_t offset, uint32_t bytes, HostAudioRange& range) = 0;
    virtual bool SoundUnlock(KitSound sound, const HostAudioRange& range) = 0;
    virtual bool SoundRelease(KitSound sound) = 0;

    virtual KitChannel PlaySound(KitSound sound, bool isPaused) = 0;
    virtual bool ChannelStop(KitChannel channel) = 0;
    virtual bool ChannelSetPaused(KitChannel channel, bool isPaused) = 0;
    virtual bool ChannelIsPlaying(KitChannel channel) = 0;
    virtual bool ChannelGetPosition(KitChannel channel, uint32_t& bytes) = 0;
    virtual bool ChannelSetLoopCount(KitChannel channel, int32_t count) = 0;  // -1: for ever
    virtual bool ChannelSetFrequency(KitChannel channel, float hz) = 0;
    virtual bool ChannelSetPan(KitChannel channel, float pan) = 0;
    virtual bool ChannelSetVolume(KitChannel channel, float volume) = 0;
    virtual bool ChannelSet3dMinMaxDistance(KitChannel channel, float min, float max) = 0;
    virtual bool ChannelSet3dAttributes(KitChannel channel, const Vec3& position) = 0;
};

std::unique_ptr<SoundKit> SoundKitCreate();
