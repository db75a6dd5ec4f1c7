// The device for hardware sound: DirectSound, with EAX for reverb and walls. A decoded file is kept in a software
// buffer. Each play copies it to the sound card, so that the card's voices are spent only on what is heard.
#pragma once

#include <functional>

#include "Engine/Sound/Device/SndDevice.h"
#include "Host/Audio/DirectSound.h"

class DsDevice final : public ISndDevice {
public:
    using Maker = std::function<std::unique_ptr<DirectSound>()>;  // returns null without DirectSound
    explicit DsDevice(const SndDeviceContext& context, Maker make = DirectSoundCreate8)
        : m_context(context), m_make(std::move(make)) {}

    void SetEaxLevelLimit(int32_t level) override { m_eaxLimit = level; }
    void SetMaxHardwareVoices(int32_t count) override { m_hardwareLimit = count; }
    void SetForceStereo(bool isOn) override { m_forcesStereo = isOn; }
    bool Init() override;
    void Shutdown() override;
    bool IsFailed() override { return m_isFailed; }
    void ClearFailed() override { m_isFailed = false; }

    const char* GetDeviceName() override { return m_deviceName.c_str(); }
    const char* GetVendorName() override { return m_vendorName.c_str(); }
    int32_t GetEaxLevel() override { return m_eaxDetected; }
    int32_t GetHardware2dChannels() override { return m_hardware2d; }
    int32_t GetHardware3dChannels() override { return m_hardware3d; }
    int32_t GetHardwareVoicesUsed() override { return m_hardwareAlive; }
    SndSpeakers GetSpeakerConfig() override { return m_speakers; }

    void SetDistanceModel(const SndDistanceModel& model) override;
    void UpdateListener(const Vec3& position, const Vec3& front) override;
    void SetListenerEnvironment(const SndEnvironment& environment) override;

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
    void SetVoiceEnvironment(SndDeviceVoice voice, const SndVoiceEnvironment& environment) override;

private:
    struct Releaser {
        void operator()(DsBuffer* buffer) const { buffer->Release(); }
    };
    using BufferPtr = std::unique_ptr<DsBuffer, Releaser>;

    BufferPtr CreateBuffer(const DsBufferDescriptor& descriptor, DsResult* result = nullptr);
    BufferPtr CreatePrimary(uint32_t flags);
    int32_t ProbeHardwareBufferLimit(uint32_t kind);
    void DetectEax();
    void IdentifyAndReportCard();
    DsBufferDescriptor Describe(uint32_t flags, const SndFormat& format, uint32_t bytes) const;
    BufferPtr CopyToHardware(DsBuffer& master);
    SndDeviceVoice ReleaseAsVoice(BufferPtr buffer);
    DsResult NoteLostDriver(DsResult result);  // returns `result`

    const SndDeviceContext& m_context;
    const Maker m_make;
    std::unique_ptr<DirectSound> m_directSound;
    BufferPtr m_primary;
    BufferPtr m_eaxBuffer;  // never played; its properties set the reverb
    DsListener* m_listener = nullptr;
    uint32_t m_descriptorSize = kDsDescriptorSize;  // smaller for old drivers
    SndDistanceModel m_distances;

    std::string m_deviceName, m_vendorName;
    SndSpeakers m_speakers = SndSpeakers::kStereo;
    int32_t m_hardware2d = 0, m_hardware3d = 0, m_hardwareLimit = 256;
    int32_t m_eaxDetected = 0, m_eaxInUse = 0, m_eaxLimit = 5;
    std::atomic<int32_t> m_hardwareAlive = 0;  // voices on the sound card
    std::atomic<bool> m_isFailed = false;
    uint32_t m_commitFaults = 0;  // how often the driver has failed to move the listener
    bool m_forcesStereo = false, m_isReported = false;
};
