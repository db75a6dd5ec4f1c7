// What the front end shares with the rest of the sound system.
#pragma once

#include <memory>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Engine/Archive/File.h"
#include "Engine/Sound/Device/SndDevice.h"
#include "Engine/Sound/Sound.h"

// How much work sound may take at one of the player's voice levels. Times are ms.
struct SndPreset {
    uint32_t decodeLimit;   // with so many decodes alive, sounds that can be spared aren't loaded
    uint32_t stepInterval;  // of envelopes and fades
    uint32_t softwareListenerInterval, hardwareListenerInterval;
    uint32_t framesPerWake;  // of a file that is decoded whole
    float moveThreshold;     // squared: smaller moves are ignored
    float turnThreshold;     // a cosine
    int32_t voiceLimit;
};

// These three also serve the decode thread.
ISndDevice& SndDevice();
const SndPreset& SndGetPreset();
uint32_t SndClock();
void SndSetClock(uint32_t (*clock)());  // for those who render faster or slower than time goes; null: the real one

uint32_t SndNow();   // when this update began
uint32_t SndStep();  // since the one before, at most 200

const Vec3& SndListenerPosition();
void SndMarkListenerDirty();
float SndMaxDistanceSquared();
int32_t SndComputeVolume(const SndPlayParams& params);  // with all that weakens it, but for its distance

// A volume on its way to another.
class SndFade {
public:
    void Start(float target, uint32_t ms);
    void Step();
    bool IsActive() const { return m_isActive; }
    int32_t Current() const { return m_current; }

private:
    float m_from = 1, m_to = 1;
    uint32_t m_start = 0, m_duration = 0;
    int32_t m_current = 0;
    bool m_isActive = false;
};

// One reference to a voice of the current device.
struct SndVoiceReleaser {
    void operator()(SndDeviceVoice voice) const { SndDevice().ReleaseVoice(voice); }
};
using SndVoiceRef = std::unique_ptr<SndDeviceVoiceRec, SndVoiceReleaser>;
inline SndVoiceRef SndShareVoice(const SndVoiceRef& voice) {
    SndDevice().AddRefVoice(voice.get());
    return SndVoiceRef(voice.get());
}

// A file's contents. The decode thread reads them, but only the game thread lets go of them.
class SndFileData {
public:
    explicit SndFileData(Owned<HFile> file) : m_file(std::move(file)), m_data(FileGetData(m_file, m_size)) {}
    ~SndFileData() { FileReleaseData(m_file, m_data); }
    ByteCursor Bytes() const { return {static_cast<const uint8_t*>(m_data), m_size}; }

private:
    Owned<HFile> m_file;
    uint32_t m_size;
    const void* m_data;
};
using SndFileRef = std::shared_ptr<const SndFileData>;

// Of SndGlobals.cpp.
void SndGlobalsShutdown();
size_t SndCountGlobalValues();
