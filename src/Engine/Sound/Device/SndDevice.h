// The interface of the output devices. A voice is a buffer of samples, with the state of its playback. Voices are
// reference-counted, and all must be released before Shutdown.
//
// Only the game thread may call a device, with these exceptions: the decode thread may call AddRefVoice, CreateSound,
// IsFailed, GetPlayPosition, LockVoice, UnlockVoice, ReleaseVoice, StopLooping and SetVolume.
#pragma once

#include <atomic>

#include "Engine/Sound/Device/SndEnvironment.h"
#include "Engine/Sound/Device/SndParams.h"
#include "Host/Audio/HostAudio.h"

using SndFormat = HostWaveFormat;
using SndLockedRange = HostAudioRange;
using SndDeviceVoice = struct SndDeviceVoiceRec*;

constexpr uint32_t kSndDeviceLoops = kSndAnyLoop | kSndStreamed;  // the device repeats the buffers of these
constexpr float kSndMetresPerUnit = 0.0254f;
constexpr Vec3 kSndListenerUp = {0, 0, -1};  // z falls upwards

enum class SndHardwareMode { kAll, kOnly3d, kSoftware };  // which sounds the sound card mixes; kSoftware: none
enum class SndSpeakers { kStereo, kQuad, kSurround, k5Point1, k7Point1 };

// Settings that the sound system keeps up to date for the devices.
struct SndDeviceContext {
    void* window = nullptr;
    std::atomic<SndHardwareMode> hardwareMode = SndHardwareMode::kSoftware;
    std::atomic<int32_t> quality = 2;  // 0 to 4 (SndSetVoiceLevel)
    uint32_t frameStep = 0;            // ms since the previous update
    bool wantsAsio = false, wantsWinMm = false, wantsFastBuffers = false, keepsSpeakerMode = false;
};

// A sound has its full volume up to MinDistance. Beyond MaxDistance, DirectSound mutes it, and the kit doesn't lower
// its volume any further.
struct SndDistanceModel {
    float MinDistance(const SndPlayParams& params) const { return DistanceScaleOf(params) * minFactor; }
    float MaxDistance(const SndPlayParams& params) const { return DistanceScaleOf(params) * maxFactor; }
    float DistanceScaleOf(const SndPlayParams& params) const {
        return params.flags & kSndHasDistanceScale ? params.distanceScale : scale;
    }

    float rolloff = 1, minFactor = 0.15f, maxFactor = 15, scale = 600;  // until SetDistanceModel
};

// An operation that a device doesn't override does nothing.
class ISndDevice {
public:
    virtual ~ISndDevice() = default;

    // Settings that take effect with the next Init.
    virtual void SetEaxLevelLimit(int32_t) {}
    virtual void SetMaxHardwareVoices(int32_t) {}
    virtual void SetForceStereo(bool) {}

    virtual bool Init() { return false; }
    virtual void Shutdown() {}
    virtual void Update() {}                   // called at the end of each SndUpdate
    virtual bool IsFailed() { return false; }  // true: the device no longer works
    virtual void ClearFailed() {}              // call this before the next Init

    virtual const char* GetDeviceName() { return kUnknownDevice; }
    virtual const char* GetVendorName() { return kUnknownVendor; }
    virtual int32_t GetEaxLevel() { return 0; }
    virtual int32_t GetHardware2dChannels() { return 0; }
    virtual int32_t GetHardware3dChannels() { return 0; }
    virtual int32_t GetHardwareVoicesUsed() { return 0; }
    virtual SndSpeakers GetSpeakerConfig() { return SndSpeakers::kStereo; }  // the player's, even with SetForceStereo

    virtual void SetDistanceModel(const SndDistanceModel&) {}
    // Moves the listener, and also applies new positions of the voices.
    virtual void UpdateListener(const Vec3& /*position*/, const Vec3& /*front*/) {}
    virtual void SetListenerEnvironment(const SndEnvironment&) {}

    // CreateSound and DuplicateVoice return one reference, or null. Without `data`, the caller fills the buffer through
    // LockVoice.
    virtual SndDeviceVoice CreateSound(uint32_t /*flags*/, const SndFormat&, uint32_t /*bytes*/, const void* /*data*/) {
        return nullptr;
    }
    virtual SndDeviceVoice DuplicateVoice(SndDeviceVoice /*master*/) { return nullptr; }
    virtual void AddRefVoice(SndDeviceVoice) {}
    virtual int32_t ReleaseVoice(SndDeviceVoice) { return 0; }  // returns how many references are left
    virtual bool LockVoice(SndDeviceVoice, uint32_t /*offset*/, uint32_t /*bytes*/, SndLockedRange&) { return false; }
    virtual void UnlockVoice(SndDeviceVoice, const SndLockedRange&) {}

    virtual void Play(const SndPlayParams&, const SndFormat&, SndDeviceVoice) {}
    virtual bool IsPlaying(SndDeviceVoice) { return false; }
    virtual bool GetPlayPosition(SndDeviceVoice, uint32_t& /*bytes*/) { return false; }
    virtual void StopLooping(SndDeviceVoice) {}                // the voice plays on to the end of its buffer
    virtual void SetVolume(SndDeviceVoice, int32_t /*mb*/) {}  // never above 0
    virtual void SetPan(SndDeviceVoice, float) {}
    virtual void SetFrequency(SndDeviceVoice, uint32_t /*hz*/) {}
    virtual void SetPosition(SndDeviceVoice, const Vec3&) {}
    virtual void SetVoiceEnvironment(SndDeviceVoice, const SndVoiceEnvironment&) {}

protected:
    static constexpr char kUnknownDevice[] = "Unknown Device", kUnknownVendor[] = "Unknown Vendor";
    static constexpr size_t kLongestName = 47;

    static int32_t CheckedVolume(int32_t mb);
    // Describes the sound card for crash reports.
    static void AddCardToCrashReports(int32_t channels3d, int32_t channels2d, int32_t eaxLevel, int32_t devices,
                                      const char* details = "");
};

// The device while sound is off.
class NullSndDevice final : public ISndDevice {};
