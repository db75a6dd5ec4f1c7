// The default device: the sound kit, which mixes in software. It has no reverb, and walls don't muffle its sounds.
#pragma once

#include <functional>
#include <mutex>

#include "Engine/Sound/Device/SndDevice.h"
#include "Host/Audio/SoundKit.h"

class FModDevice final : public ISndDevice {
public:
    using KitMaker = std::function<std::unique_ptr<SoundKit>()>;
    explicit FModDevice(const SndDeviceContext& context, KitMaker makeKit = SoundKitCreate)
        : m_context(context), m_makeKit(std::move(makeKit)) {}

    void SetEaxLevelLimit(int32_t level) override { m_eaxLimit = level; }
    void SetForceStereo(bool isOn) override { m_forcesStereo = isOn; }
    bool Init() override;
    void Shutdown() override { m_kit.reset(); }
    void Update() override { Kit()->Update(); }

    const char* GetDeviceName() override { return m_deviceName.c_str(); }
    int32_t GetEaxLevel() override { return m_eaxLevel; }
    int32_t GetHardware2dChannels() override { return m_hardware2d; }
    int32_t GetHardware3dChannels() override { return m_hardware3d; }
    SndSpeakers GetSpeakerConfig() override { return m_speakers; }

    void SetDistanceModel(const SndDistanceModel& model) override;
    void UpdateListener(const Vec3& position, const Vec3& front) override;

    SndDeviceVoice CreateSound(uint32_t flags, const SndFormat& format, uint32_t bytes, const void* data) override;
    SndDeviceVoice DuplicateVoice(SndDeviceVoice master) override;
    void AddRefVoice(SndDeviceVoice voice) override;
    int32_t ReleaseVoice(SndDeviceVoice voice) override;
    bool LockVoice(SndDeviceVoice voice, uint32_t offset, uint32_t bytes, SndLockedRange& range) override;
    void UnlockVoice(SndDeviceVoice voice, const SndLockedRange& range) override;

    void Play(const SndPlayParams& params, const SndFormat& format, SndDeviceVoice voice) override;
    bool IsPlaying(SndDeviceVoice voice) override;
    bool GetPlayPosition(SndDeviceVoice voice, uint32_t& bytes) override;
    void StopLooping(SndDeviceVoice voice) override;
    void SetVolume(SndDeviceVoice voice, int32_t mb) override;
    void SetPan(SndDeviceVoice voice, float pan) override;
    void SetFrequency(SndDeviceVoice voice, uint32_t hz) override;
    void SetPosition(SndDeviceVoice voice, const Vec3& position) override;

private:
    // Gives access to the kit, and holds the device's lock for as long as it lives.
    struct LockedKit {
        SoundKit* operator->() const { return kit; }
        std::unique_lock<std::mutex> hold;
        SoundKit* kit;
    };
    LockedKit Kit();

    bool StartKit();
    void IdentifyCard();
    void ConfigureOutput(const KitDriverCaps& driver);

    const SndDeviceContext& m_context;
    const KitMaker m_makeKit;
    std::mutex m_mutex;
    std::unique_ptr<SoundKit> m_kit;
    SndDistanceModel m_distances;

    std::string m_deviceName = kUnknownDevice;
    int32_t m_driverCount = 0;
    int32_t m_eaxDetected = 0, m_eaxLevel = 0, m_eaxLimit = 3;  // the card's EAX level, which the kit doesn't use
    int32_t m_hardware2d = 0, m_hardware3d = 0;
    SndSpeakers m_speakers = SndSpeakers::kStereo;
    bool m_forcesStereo = false, m_isReported = false;
};
