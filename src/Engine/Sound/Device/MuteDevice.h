// A silent device that keeps time: each UpdateListener moves its voices on by the length of a frame, so that streams
// are refilled and sounds end. It stores no samples, and all plays of a file share one voice.
#pragma once

#include <mutex>

#include "Base/rtl/List.h"
#include "Engine/Sound/Device/SndDevice.h"

class MuteDevice final : public ISndDevice {
public:
    explicit MuteDevice(const SndDeviceContext& context) : m_context(context) {}

    bool Init() override { return true; }
    void Shutdown() override;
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

private:
    struct MuteVoice {
        uint32_t bytesPerSecond, size;
        uint32_t position = 0;
        int32_t references = 1;
        bool isPlaying = false, isLooping = false;
        Link<MuteVoice> link;
    };
    static MuteVoice& Of(SndDeviceVoice voice) { return *reinterpret_cast<MuteVoice*>(voice); }

    const SndDeviceContext& m_context;
    std::mutex m_mutex;
    List<MuteVoice, &MuteVoice::link> m_voices;
    std::vector<uint8_t> m_scratch;  // LockVoice always returns this memory, so only one voice can be locked at a time
    bool m_isLocked = false;
};
