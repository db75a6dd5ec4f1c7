#include "Engine/Sound/Device/FModDevice.h"

#include <algorithm>

#include "Base/rtl/Log.h"

namespace {

constexpr int32_t kChannels = 128;
constexpr uint32_t kMixFrames = 1024;
constexpr uint32_t kLargestEmptySound = 1411200;  // 8 seconds of 16-bit stereo at 44.1 kHz

// SharedSound and Voice are guarded by the device's lock.
struct SharedSound {
    KitSound sound;
    int32_t voices = 1;
};
struct Voice {
    SharedSound* shared;
    KitChannel channel = KitChannel::kNone;
    int32_t references = 1;
};

Voice& Of(SndDeviceVoice voice) {
    EdCheck(voice);
    return *reinterpret_cast<Voice*>(voice);
}
SndDeviceVoice NewVoice(SharedSound* shared) { return reinterpret_cast<SndDeviceVoice>(new Voice{shared}); }

SndSpeakers SpeakersOf(KitSpeakerMode mode) {
    switch (mode) {
        case KitSpeakerMode::kSurround: return SndSpeakers::kSurround;
        case KitSpeakerMode::k5Point1: return SndSpeakers::k5Point1;
        case KitSpeakerMode::k7Point1: return SndSpeakers::k7Point1;
        default: return SndSpeakers::kStereo;
    }
}

}  // namespace

FModDevice::LockedKit FModDevice::Kit() {
    EdCheck(m_kit != nullptr);
    return {std::unique_lock(m_mutex), m_kit.get()};
}

bool FModDevice::Init() {
    if (!StartKit()) {
        LogPrintf(kLogProblem, "Unable to initialize FMod.");
        return false;
    }
    if (!m_isReported) AddCardToCrashReports(m_hardware3d, m_hardware2d, m_eaxDetected, m_driverCount);
    m_isReported = true;
    return true;
}

bool FModDevice::StartKit() {
    if (!m_context.window) return false;
    m_kit = m_makeKit();
    if (!m_kit) return false;
    IdentifyCard();
    KitDriverCaps driver;  // of driver 0, the system's default card
    if (!m_kit->SetSoftwareChannels(kChannels) || !m_kit->GetDriverCaps(0, driver)) return false;
    m_speakers = SpeakersOf(driver.speakerMode);
    ConfigureOutput(driver);
    if (!m_kit->Init(kChannels)) {
        m_kit->SetSpeakerMode(KitSpeakerMode::kStereo);
        if (!m_kit->Init(kChannels)) return false;
    }
    return m_kit->GetHardwareChannels(m_hardware2d, m_hardware3d);
}

// Finds the default card's name. The kit calls it only "primary", so this looks for the card with the same
// capabilities.
void FModDevice::IdentifyCard() {
    m_deviceName = kUnknownDevice;
    m_kit->GetNumDrivers(m_driverCount);
    KitDriverCaps primary;
    for (int32_t i = 0; i < m_driverCount; ++i) {
        std::string name;
        KitDriverCaps driver;
        if (!m_kit->GetDriverInfo(i, name) || !m_kit->GetDriverCaps(i, driver)) continue;
        if (name == kKitPrimaryDriver) {
            primary = driver;
        } else if (driver == primary) {
            m_deviceName = name.substr(0, kLongestName);
            m_eaxDetected = driver.caps & kKitEax4 ? 4 : driver.caps & kKitEax3 ? 3 : driver.caps & kKitEax2 ? 2 : 0;
            m_eaxLevel = std::min(m_eaxDetected, m_eaxLimit);
            return;
        }
    }
}

void FModDevice::ConfigureOutput(const KitDriverCaps& driver) {
    if (m_forcesStereo)
        m_kit->SetSpeakerMode(KitSpeakerMode::kStereo);
    else if (!m_context.keepsSpeakerMode)
        m_kit->SetSpeakerMode(driver.speakerMode);

    // How many buffers are mixed ahead: more prevent gaps, fewer reduce the delay.
    constexpr int32_t kSafest = 10, kFastest = 4, kByQuality[] = {8, 8, 6, kFastest, kFastest};
    const int32_t wanted = m_context.wantsFastBuffers ? kFastest : kByQuality[m_context.quality];
    m_kit->SetDspBufferSize(kMixFrames, driver.caps & kKitEmulated ? kSafest : wanted);
    if (m_context.wantsWinMm) {
        m_kit->SetOutput(KitOutputApi::kWinMm);
        m_kit->SetDspBufferSize(kMixFrames, kSafest);  // replaces the number chosen above
    } else if (m_context.wantsAsio) {
        m_kit->SetOutput(KitOutputApi::kAsio);
    }
}

void FModDevice::SetDistanceModel(const SndDistanceModel& model) {
    m_distances = model;
    constexpr float kDopplerScale = 1;
    Kit()->Set3dSettings(kDopplerScale, kSndMetresPerUnit, model.rolloff);
}

void FModDevice::UpdateListener(const Vec3& position, const Vec3& front) {
    Kit()->Set3dListenerAttributes(position, front, kSndListenerUp);
}

SndDeviceVoice FModDevice::CreateSound(uint32_t flags, const SndFormat& format, uint32_t bytes, const void* data) {
    EdCheck(data || bytes <= kLargestEmptySound);
    uint32_t mode =
        kKitRawInMemory | (flags & kSndDeviceLoops ? kKitLoop : kKitLoopOff) | (flags & kSnd3d ? kKit3d : kKit2d);
    KitSound sound = Kit()->CreateSound(data, bytes, mode, format);
    return sound == KitSound::kNone ? nullptr : NewVoice(new SharedSound{sound});
}

SndDeviceVoice FModDevice::DuplicateVoice(SndDeviceVoice master) {
    std::lock_guard hold(m_mutex);
    ++Of(master).shared->voices;
    return NewVoice(Of(master).shared);
}

void FModDevice::AddRefVoice(SndDeviceVoice voice) {
    std::lock_guard hold(m_mutex);
    ++Of(voice).references;
}

int32_t FModDevice::ReleaseVoice(SndDeviceVoice handle) {
    LockedKit kit = Kit();
    Voice& voice = Of(handle);
    if (--voice.references) return voice.references;
    kit->ChannelStop(voice.channel);
    if (!--voice.shared->voices) {
        kit->SoundRelease(voice.shared->sound);
        delete voice.shared;
    }
    delete &voice;
    return 0;
}

bool FModDevice::LockVoice(SndDeviceVoice voice, uint32_t offset, uint32_t bytes, SndLockedRange& range) {
    return Kit()->SoundLock(Of(voice).shared->sound, offset, bytes, range);
}

void FModDevice::UnlockVoice(SndDeviceVoice voice, const SndLockedRange& range) {
    Kit()->SoundUnlock(Of(voice).shared->sound, range);
}

void FModDevice::Play(const SndPlayParams& params, const SndFormat& format, SndDeviceVoice voice) {
    LockedKit kit = Kit();
    const KitChannel channel = kit->PlaySound(Of(voice).shared->sound, true);  // paused until it is set up
    Of(voice).channel = channel;
    if (channel == KitChannel::kNone) return;
    kit->ChannelSetVolume(channel, SndMbToVolume(CheckedVolume(params.volume)));
    // Plays share the sound, which loops if its first play did. So each play sets its own loop count.
    kit->ChannelSetLoopCount(channel, params.flags & kSndDeviceLoops ? -1 : 0);
    if (params.flags & kSndHasPan) kit->ChannelSetPan(channel, params.pan);
    if (params.flags & kSndHasPitch) kit->ChannelSetFrequency(channel, float(format.rate) * params.pitch);
    if (params.flags & kSnd3d) {
        kit->ChannelSet3dMinMaxDistance(channel, m_distances.MinDistance(params), m_distances.MaxDistance(params));
        kit->ChannelSet3dAttributes(channel, params.position);
    }
    kit->ChannelSetPaused(channel, false);
}

// In these functions, Kit() takes the lock before the voice's channel is read, because the object of a call is
// evaluated before its arguments.
bool FModDevice::IsPlaying(SndDeviceVoice voice) { return Kit()->ChannelIsPlaying(Of(voice).channel); }

bool FModDevice::GetPlayPosition(SndDeviceVoice voice, uint32_t& bytes) {
    return Kit()->ChannelGetPosition(Of(voice).channel, bytes);
}

void FModDevice::StopLooping(SndDeviceVoice voice) { Kit()->ChannelSetLoopCount(Of(voice).channel, 0); }

void FModDevice::SetVolume(SndDeviceVoice voice, int32_t mb) {
    Kit()->ChannelSetVolume(Of(voice).channel, SndMbToVolume(CheckedVolume(mb)));
}

void FModDevice::SetPan(SndDeviceVoice voice, float pan) { Kit()->ChannelSetPan(Of(voice).channel, pan); }

void FModDevice::SetFrequency(SndDeviceVoice voice, uint32_t hz) {
    Kit()->ChannelSetFrequency(Of(voice).channel, float(hz));
}

void FModDevice::SetPosition(SndDeviceVoice voice, const Vec3& position) {
    Kit()->ChannelSet3dAttributes(Of(voice).channel, position);
}
