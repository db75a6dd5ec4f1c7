#include "Engine/Sound/SndMain.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Engine/Sound/Device/DsDevice.h"
#include "Engine/Sound/Device/FModDevice.h"
#include "Engine/Sound/Device/MuteDevice.h"
#include "Engine/Sound/SndCache.h"
#include "Engine/Sound/SndCategory.h"
#include "Engine/Sound/SndMusic.h"
#include "Engine/Sound/SndRoom.h"
#include "Engine/Sound/SndSound.h"
#include "Host/HostSystem.h"
#include "Platform/OsSystemInfo.h"

namespace {

// A row for each quality level. The turn thresholds are the cosines of 14 to 10 degrees.
constexpr SndQualityPreset kPresets[] = {
    // clang-format off
    // decode limit, step interval, listener intervals, frames per step, move and turn threshold, voice limit
    {6,  80, 200, 100, 4,  36 * 36, 0.9703f,  28},
    {8,  60, 150, 50,  6,  30 * 30, 0.97437f, 36},
    {10, 40, 100, 0,   8,  24 * 24, 0.97815f, 44},
    {12, 30, 50,  0,   10, 18 * 18, 0.98163f, 60},
    {14, 20, 25,  0,   12, 12 * 12, 0.98481f, 92},
    // clang-format on
};
constexpr int32_t kUsualQuality = 2;
constexpr float kUsualVolume = 0.8f;
// At a lower quality, new positions of voices wait until the listener's interval is over.
constexpr int32_t kLowestQualityForInstantPositions = 2;
constexpr uint32_t kLongestStep = 200;  // ms; longer steps are shortened, so that fades don't jump after a stall
constexpr int32_t kEnoughForAllInHardware = 28, kEnoughFor3dInHardware = 16;  // voices

struct Channel {
    int32_t playerVolume = SndVolumeToMb(kUsualVolume);  // in mB
    SndFade fade;
};

struct Listener {
    Vec3 position = {}, front = {0, 1, 0};
    bool wasSet = true;       // SndSetListener has been called since the last commit
    bool isCommitDue = true;  // to be committed in this update, if wasSet
    uint32_t lastCommit = 0;
};

// The devices are never destroyed: a program that ends without SndShutdown may still be mixing.
struct Devices {
    SndDeviceContext context;
    NullSndDevice none;
    MuteDevice mute{context};
    FModDevice kit{context};
    DsDevice directSound{context};
};
Devices& s_devices = *new Devices;
SndDeviceContext& s_context = s_devices.context;
ISndDevice* s_device = &s_devices.none;
SndDeviceType s_deviceType;

bool s_wantsHardware, s_wantsEffects, s_playsInBackground, s_forcesStereo;
bool s_hasFocus = true;
Channel s_channels[kSndChannels];
Listener s_listener;
float s_maxDistanceSquared;
int32_t s_voiceLimit;        // set by SndUpdateMaxVoices
float s_freeVoiceShare = 1;  // smoothed by SndUpdateVoicePressure

std::atomic<uint32_t (*)()> s_clock = ExeTimeMs;
uint32_t s_now, s_lastFadeStep;
bool s_isFirstUpdate;

bool IsSoftware() { return s_context.hardwareMode == SndHardwareMode::kSoftware; }

// Decides which sounds the sound card mixes, by the player's option and by how many voices the card has.
void SndUpdateHardwareMode() {
    const bool hasEnough = s_device->GetHardware2dChannels() >= kEnoughForAllInHardware;
    s_context.hardwareMode = !s_wantsHardware ? SndHardwareMode::kSoftware
                             : hasEnough      ? SndHardwareMode::kAll
                                              : SndHardwareMode::kOnly3d;
    if (!s_wantsHardware) SndSetEnvironmentEffects(false);  // the kit has none, so this turns off the player's option
}

void SndUpdateMaxVoices() {
    const bool hasSmallCard = s_context.hardwareMode == SndHardwareMode::kOnly3d;
    s_voiceLimit = hasSmallCard ? kPresets[0].voiceLimit : SndGetPreset().voiceLimit;
    if (s_context.hardwareMode == SndHardwareMode::kAll)
        s_voiceLimit = std::clamp(s_device->GetHardware3dChannels(), 1, s_voiceLimit);
}

enum class Start { kFirst, kAgain };

// The device starts again when the player has changed an option. Then SndSetHardware decides between the kit and
// DirectSound, even if the program has chosen the kit.
ISndDevice& ChooseDevice(Start start) {
    if (s_deviceType == SndDeviceType::kNone) return s_devices.none;
    if (s_deviceType == SndDeviceType::kMute) return s_devices.mute;
    if (s_deviceType == SndDeviceType::kDirectSound) return s_devices.directSound;
    if (IsSoftware() || (s_deviceType == SndDeviceType::kKit && start == Start::kFirst)) return s_devices.kit;
    return s_devices.directSound;
}

// If the device fails, turns sound off and returns false. `verb` is for the log.
bool StartDevice(const char* verb) {
    s_context.wantsAsio = SndGetGlobalValue(kSndKeyAsio);
    s_context.wantsWinMm = SndGetGlobalValue(kSndKeyWinMm);
    s_context.wantsFastBuffers = SndGetGlobalValue(kSndKeyFastBuffers);
    s_context.keepsSpeakerMode = SndGetGlobalValue(kSndKeyKeepSpeakerMode);
    s_device->SetForceStereo(s_forcesStereo);
    const char* failed = nullptr;
    if (!s_device->Init())
        failed = "Sound";
    else if (!SndThreadStart())
        failed = "Sound decode thread";
    if (!failed) return true;
    LogPrintf(kLogProblem, "%s failed to %s", failed, verb);
    SndShutdown();
    return false;
}

void SetUpNewDevice() {
    SndUpdateMaxVoices();
    SndSetDistanceModel(1, 0.3f, 100, 1080);  // full volume up to 0.3 * 1080 units
    s_listener = {.lastCommit = s_now};
    s_device->UpdateListener(s_listener.position, s_listener.front);
}

// Starts the device again after a change of the options. Scripts and loops begin again; other sounds end.
void SndReinit() {
    const std::vector<SndLoopingSound> loops = SndRestartScriptsAndDeleteOthers();
    SndMusicDestroyAll();
    s_device->ClearFailed();
    SndThreadStop();
    SndCacheDropDeviceEntries();
    s_device->Shutdown();
    s_device = &ChooseDevice(Start::kAgain);
    if (!StartDevice("re-initialize")) return;
    SetUpNewDevice();
    SndSendEnvironment();
    for (const SndLoopingSound& loop : loops) SndCacheRequest(loop.file.c_str(), loop.owner, loop.params);
}

void OnChannelChanged(uint32_t channel) {
    SndRecomputeVolumes(channel);
    SndMusicOnChannelChanged(channel);
}

void OnAllChannelsChanged() {
    for (uint32_t channel = 0; channel < kSndChannels; ++channel) OnChannelChanged(channel);
}

void CommitListenerIfDue() {
    const SndQualityPreset& preset = SndGetPreset();
    const uint32_t interval = IsSoftware() ? preset.softwareListenerInterval : preset.hardwareListenerInterval;
    const bool isIntervalOver = s_now - s_listener.lastCommit >= interval;
    const bool waitsForInterval = IsSoftware() && s_context.quality < kLowestQualityForInstantPositions;
    if (isIntervalOver)
        s_listener.isCommitDue = true;
    else if (waitsForInterval)
        s_listener.isCommitDue = false;

    // The kit and the mute device get every update: the kit moves the listener at no cost, and the mute device needs
    // the calls to keep time.
    const bool isAlwaysDue = s_device == &s_devices.kit || s_device == &s_devices.mute;
    if (!isAlwaysDue && !(s_listener.isCommitDue && s_listener.wasSet)) return;
    s_device->UpdateListener(s_listener.position, s_listener.front);
    SndBlendEnvironments(SndGetEnvironmentRequests());
    SndSortManagedVoices();
    s_listener.isCommitDue = s_listener.wasSet = false;
    s_listener.lastCommit = s_now;
}

void SndUpdateChannelFades() {
    if (s_now - s_lastFadeStep < SndGetPreset().stepInterval) return;
    s_lastFadeStep = s_now;
    for (uint32_t channel = 0; channel < kSndChannels; ++channel) {
        if (!s_channels[channel].fade.IsActive()) continue;
        s_channels[channel].fade.Step();
        OnChannelChanged(channel);
    }
}

// Updates the share of free voices. It falls fast and rises slowly, so that the categories' caps don't flutter.
void SndUpdateVoicePressure() {
    constexpr float kDeadBand = 0.1f, kFastestRise = 0.03f, kFastestFall = 0.5f;
    const float free = 1 - std::clamp(float(SndCountVoices()) / float(s_voiceLimit), 0.f, 1.f);
    if (std::abs(free - s_freeVoiceShare) <= kDeadBand) return;
    const float perSecond = std::clamp(free - s_freeVoiceShare, -kFastestFall, kFastestRise);
    s_freeVoiceShare = std::clamp(s_freeVoiceShare + float(SndMsSinceLastUpdate()) / 1000 * perSecond, 0.f, 1.f);
}

Channel& ChannelOf(uint32_t channel) {
    EdCheck(channel < kSndChannels);
    return s_channels[channel];
}

}  // namespace

ISndDevice& SndDevice() { return *s_device; }
const SndQualityPreset& SndGetPreset() { return kPresets[s_context.quality]; }
uint32_t SndClock() { return s_clock.load()(); }
void SndSetClock(uint32_t (*clock)()) { s_clock = clock ? clock : ExeTimeMs; }
uint32_t SndTimeOfUpdate() { return s_now; }
uint32_t SndMsSinceLastUpdate() { return s_context.frameStep; }
const Vec3& SndListenerPosition() { return s_listener.position; }
void SndApplyPositionsSoon() { s_listener.isCommitDue = true; }
float SndMaxDistanceSquared() { return s_maxDistanceSquared; }

int32_t SndComputeVolume(const SndPlayParams& params) {
    if (!s_hasFocus && !s_playsInBackground) return kSndSilence;
    const Channel& channel = ChannelOf(params.flags & kSndChannelMask);
    int64_t sum = int64_t(channel.playerVolume) + channel.fade.Current() + params.userVolume + params.baseVolume;
    if (params.flags & kSndHasCategory) sum += SndCategoryGet(params.category).volume;
    return int32_t(std::clamp<int64_t>(sum, kSndSilence, 0));
}

void SndFade::Start(float target, uint32_t ms) {
    m_from = SndMbToVolume(m_current);
    m_to = target;
    m_start = SndTimeOfUpdate();
    m_duration = ms;
    m_isActive = true;
}

void SndFade::Step() {
    if (!m_isActive) return;
    const uint32_t elapsed = SndTimeOfUpdate() - m_start;
    m_isActive = elapsed < m_duration;
    const float volume = m_isActive ? m_from + float(elapsed) / float(m_duration) * (m_to - m_from) : m_to;
    m_current = SndVolumeToMb(std::clamp(volume, 0.f, 1.f));
}

void SndSetDeviceType(SndDeviceType type) { s_deviceType = type; }
void SndSetWindow(void* window) { s_context.window = window; }
bool SndIsOff() { return s_device == &s_devices.none; }

void SndStartup(uint32_t seed) {
    EdCheck(SndIsOff());
    s_now = s_lastFadeStep = SndClock();
    s_isFirstUpdate = true;
    s_context.frameStep = 0;
    s_freeVoiceShare = 1;
    SndSetGlobalValue(kSndKeyDev, 0);
    SndScriptSeed(seed ? seed : RandomGetU32());
    SndCacheSetBudget(HostMemorySize());
    for (Channel& channel : s_channels) channel.fade = {};

    s_device = &ChooseDevice(Start::kFirst);
    if (SndIsOff() || !StartDevice("init")) return;
    SndUpdateHardwareMode();
    SetUpNewDevice();
    OsSystemInfoSetSound(s_device->GetDeviceName(), s_device->GetVendorName(), s_device->GetHardware2dChannels(),
                         s_device->GetHardware3dChannels(), s_device->GetEaxLevel());
    SndSetMusicState(0);
    SndSetMapMusic(0);
}

void SndShutdown() {
    SndGlobalsShutdown();
    SndDeleteAllVoices();
    SndMusicDestroyAll();
    s_device->ClearFailed();
    SndThreadStop();
    SndCacheShutdown();
    s_device->Shutdown();
    SndEnvironmentsShutdown();
    SndCategoriesShutdown();
    s_device = &s_devices.none;
}

void SndUpdate() {
    if (SndIsOff()) return;
    const uint32_t before = std::exchange(s_now, SndClock());
    s_context.frameStep = s_isFirstUpdate ? 0 : std::min(s_now - before, kLongestStep);
    s_isFirstUpdate = false;

    SndThreadReclaim();
    SndCheckEndedVoices();
    SndCacheUpdatePending();
    SndRunDueScripts();
    CommitListenerIfDue();
    SndStepEnvelopes();
    SndUpdateVoiceEnvironments();
    SndMusicUpdate();
    SndUpdateChannelFades();
    SndCacheEvict();
    SndUpdateVoicePressure();
    SndUpdateCategoryCaps(s_freeVoiceShare);
    s_device->Update();
    if (!s_device->IsFailed()) return;
    LogPrintf(kLogProblem, "A serious sound error occurred, turning off sound.");
    SndShutdown();
}

void SndStopAll(uint32_t fadeMs) {
    // The decode thread fades the voices and the music, so everything can be deleted at once. The music ignores
    // `fadeMs`, and fades for its usual time.
    SndFadeOutAllVoices(fadeMs);
    SndMusicStop();
    SndDeleteAllVoices();
    SndMusicDestroyAll();
}

void SndSetFocus(bool isActive) {
    s_hasFocus = isActive;
    OnAllChannelsChanged();
}

void SndSetListener(const Vec3& position, const Vec3& front) {
    s_listener.wasSet = true;
    if (Vec3LengthSquared(position - s_listener.position) <= SndGetPreset().moveThreshold &&
        Vec3Dot(front, s_listener.front) >= SndGetPreset().turnThreshold)
        return;
    s_listener.position = position;
    s_listener.front = front;
}

void SndSetDistanceModel(float rolloff, float minFactor, float maxFactor, float scale) {
    EdCheck(rolloff >= 0 && rolloff <= 10);
    s_listener.isCommitDue = true;
    const float maxDistance = maxFactor * scale;
    s_maxDistanceSquared = maxDistance * maxDistance;
    s_device->SetDistanceModel({rolloff, minFactor, maxFactor, scale});
}

void SndSetVolume(uint32_t channel, float volume) {
    const float valid = std::fmin(std::fmax(volume, 0.f), 1.f);  // NaN becomes 0, unlike with std::clamp
    const int32_t mb = SndVolumeToMb(valid);
    if (Assign(ChannelOf(channel).playerVolume, mb)) OnChannelChanged(channel);
}

float SndGetVolume(uint32_t channel) { return SndMbToVolume(ChannelOf(channel).playerVolume); }

void SndFadeChannelVolume(uint32_t channel, uint32_t ms, float target) {
    if (channel >= kSndChannels || !(target >= 0 && target <= 1))
        return LogPrintf(kLogProblem, "Sound: Channel %u can't fade to %f", channel, target);
    s_channels[channel].fade.Start(target, ms);
}

void SndSetVoiceLevel(int32_t level) {
    s_context.quality = std::clamp<int32_t>(level, 0, std::size(kPresets) - 1);
    SndUpdateMaxVoices();
}

void SndSetHardware(bool isOn) {
    const bool isChanged = Assign(s_wantsHardware, isOn);
    SndUpdateHardwareMode();  // before the restart, which chooses the device by the mode
    if (isChanged && !SndIsOff()) SndReinit();
}

void SndSetForceStereo(bool isOn) {
    const bool isChanged = Assign(s_forcesStereo, isOn);
    SndUpdateHardwareMode();  // the mode depends on the device, which may have changed since the last call
    if (isChanged && !SndIsOff()) SndReinit();
}

void SndSetEnvironmentEffects(bool isOn) {
    s_wantsEffects = isOn;
    if (isOn)
        SndSendEnvironment();
    else
        SndSetEnvironmentOff();
}

void SndSetPlayInBackground(bool isOn) {
    s_playsInBackground = isOn;
    OnAllChannelsChanged();
}

void SndResetOptions() {
    SndSetPlayInBackground(false);
    SndSetHardware(false);
    SndSetVoiceLevel(kUsualQuality);
    SndSetForceStereo(false);
    for (uint32_t channel = 0; channel < kSndChannels; ++channel) SndSetVolume(channel, kUsualVolume);
}

int32_t SndGetVoiceLevel() { return s_context.quality; }
bool SndGetHardware() { return s_wantsHardware; }
bool SndCanUseHardware() { return s_device->GetHardware3dChannels() >= kEnoughFor3dInHardware; }
bool SndGetEnvironmentEffects() { return s_wantsEffects; }
bool SndHasEnvironmentEffects() { return s_device->GetEaxLevel() != 0; }
bool SndGetPlayInBackground() { return s_playsInBackground; }
float SndGetVoicePressure() { return s_freeVoiceShare; }

int32_t SndGetStat(SndStat stat) {
    switch (stat) {
        case SndStat::kVoices: return SndCountVoices();
        case SndStat::kStreams: return SndCountStreams();
        case SndStat::kScripts: return SndCountScripts();
        case SndStat::kDecodes: return int32_t(SndCountDecodeTasks());
        default: return 0;
    }
}
