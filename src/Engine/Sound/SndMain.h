// Shared by the parts of the sound system: limits, time, volumes, and references to voices and files.
#pragma once

#include <memory>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Engine/Archive/File.h"
#include "Engine/Sound/Device/SndDevice.h"
#include "Engine/Sound/Sound.h"

// Limits the work that sound takes, for one of the quality levels (SndSetVoiceLevel). Times are in ms.
struct SndQualityPreset {
    uint32_t decodeLimit;   // with this many decode tasks, only loops, music and speech are loaded
    uint32_t stepInterval;  // between steps of envelopes and fades
    uint32_t softwareListenerInterval, hardwareListenerInterval;
    uint32_t framesPerStep;  // MP3 frames that a task decodes at once, for files that are decoded whole
    float moveThreshold;     // squared distance; smaller moves are ignored
    float turnThreshold;     // the cosine of an angle; smaller turns of the listener are ignored
    int32_t voiceLimit;      // not enforced: the closer the voices come to it, the lower the categories' caps
};

// The decode thread may also call SndDevice, SndGetPreset and SndClock.
ISndDevice& SndDevice();
const SndQualityPreset& SndGetPreset();
uint32_t SndClock();
// Programs that render sound faster or slower than real time set their own clock. With null, the sound system returns
// to the real clock.
void SndSetClock(uint32_t (*clock)());

uint32_t SndTimeOfUpdate();       // when this update began, in ms
uint32_t SndMsSinceLastUpdate();  // ms since the previous update, at most 200

const Vec3& SndListenerPosition();
void SndApplyPositionsSoon();   // after placing a voice: the device applies its position with the listener's
float SndMaxDistanceSquared();  // how far away sounds can be heard
int32_t SndComputeVolume(const SndPlayParams& params);  // with every attenuation except that by distance

// A gradual change from one volume to another.
class SndFade {
public:
    void Start(float target, uint32_t ms);
    void Step();
    bool IsActive() const { return m_isActive; }
    int32_t Current() const { return m_current; }  // in mB

private:
    float m_from = 1, m_to = 1;
    uint32_t m_start = 0, m_duration = 0;
    int32_t m_current = 0;
    bool m_isActive = false;
};

// Releases a reference to a voice of the current device.
struct SndVoiceReleaser {
    void operator()(SndDeviceVoice voice) const { SndDevice().ReleaseVoice(voice); }
};
using SndVoiceRef = std::unique_ptr<SndDeviceVoiceRec, SndVoiceReleaser>;
inline SndVoiceRef SndShareVoice(const SndVoiceRef& voice) {
    SndDevice().AddRefVoice(voice.get());
    return SndVoiceRef(voice.get());
}

// A file's contents. The decode thread may read them, but only the game thread may release them.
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

// Defined in SndGlobals.cpp.
void SndGlobalsShutdown();
size_t SndCountGlobalValues();
