#include "Engine/Sound/SndRoom.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Random.h"
#include "Engine/Archive/Profile.h"
#include "Engine/Sound/SndMain.h"

namespace {

template <class T>
struct Field {
    const char16_t* key;
    T SndEnvironment::*member;
    T min, max;
    uint32_t index = 0;  // which of the values, if `key` has several
};
constexpr Field<int32_t> kLevels[] = {
    {u"RoomEffect", &SndEnvironment::room, kSndSilence, 0},
    {u"RoomEffectHF", &SndEnvironment::roomHf, kSndSilence, 0},
    {u"RoomEffectLF", &SndEnvironment::roomLf, kSndSilence, 0},
    {u"Reflections", &SndEnvironment::reflections, kSndSilence, 1000},
    {u"Reverb", &SndEnvironment::reverb, kSndSilence, 2000},
};
constexpr Field<float> kNumbers[] = {
    {u"RoomRolloffFactor", &SndEnvironment::roomRolloffFactor, 0, 10},
    {u"DecayTime", &SndEnvironment::decayTime, 0.1f, 20.1f},
    {u"DecayHFRatio", &SndEnvironment::decayHfRatio, 0.1f, 2},
    {u"DecayLFRatio", &SndEnvironment::decayLfRatio, 0.1f, 2},
    {u"ReflectionsDelay", &SndEnvironment::reflectionsDelay, 0, 0.3f},
    {u"ReflectionsPan", &SndEnvironment::reflectionsPanX, -1, 1, 0},
    {u"ReflectionsPan", &SndEnvironment::reflectionsPanY, -1, 1, 1},
    {u"ReflectionsPan", &SndEnvironment::reflectionsPanZ, -1, 1, 2},
    {u"EchoTime", &SndEnvironment::echoTime, 0.075f, 0.25f},
    {u"EchoDepth", &SndEnvironment::echoDepth, 0, 1},
    {u"ModulationTime", &SndEnvironment::modulationTime, 0.04f, 4},
    {u"ModulationDepth", &SndEnvironment::modulationDepth, 0, 1},
    {u"ReverbDelay", &SndEnvironment::reverbDelay, 0, 1},
    {u"ReverbPan", &SndEnvironment::reverbPanX, -1, 1, 0},
    {u"ReverbPan", &SndEnvironment::reverbPanY, -1, 1, 1},
    {u"ReverbPan", &SndEnvironment::reverbPanZ, -1, 1, 2},
    {u"EnvironmentDiffusion", &SndEnvironment::diffusion, 0, 1},
    {u"AirAbsorptionHF", &SndEnvironment::airAbsorptionHf, -100, 0},
};
constexpr SndEnvironment kNoRoom = {.room = kSndSilence, .roomHf = 0, .roomLf = 0};

constexpr float kEarHeight = 120;
constexpr float kNeverOccludedWithin = 240, kMostOccludedBeyond = 6000;
constexpr int32_t kLowestQualityForWallChecks = 3;
constexpr uint32_t kWallChecksPerFrame = 3;

std::vector<SndEnvironment> s_presets;
SndEnvironment s_current = kNoRoom;
SndFade s_globalOcclusion;
SndSightQuery s_querySight;
uint32_t s_wallChecks;  // sight queries in this frame

SndEnvironment ReadPreset(HProfile profile, const char16_t* section) {
    SndEnvironment preset;
    for (const auto& field : kLevels)
        preset.*field.member = ProfileGetInt(profile, section, field.key, preset.*field.member);
    for (const auto& field : kNumbers)
        preset.*field.member = ProfileGetFloat(profile, section, field.key, preset.*field.member, field.index);
    return preset;
}

// Blends one field of the presets that scripts ask for. Each preset raises the result above the field's minimum, in
// proportion to the request's weight.
template <class T>
T Blend(const Field<T>& field, std::span<const SndEnvironmentRequest> requests) {
    double sum = field.min;
    for (const auto& [preset, weight] : requests) {
        const double share = (double(s_presets[preset].*field.member) - field.min) * weight;
        sum += std::is_integral_v<T> ? std::trunc(share) : share;  // each share of a level is whole millibels
    }
    return T(std::fmin(std::fmax(sum, field.min), field.max));  // NaN becomes the minimum
}

}  // namespace

bool SndLoadEnvironments(const char16_t* fileName) {
    s_globalOcclusion = {};  // loading presets also ends the muffling by scripts
    if (!fileName) return false;
    Owned profile(ProfileCreate());
    if (!ProfileAddFile(profile, fileName)) {
        LogPrintf(kLogProblem, "Sound: Failed to load eax init file %s", FileNameForLog(fileName).c_str());
        return false;
    }
    Owned sections(ProfileSectionEnumCreate(profile));
    while (const char16_t* name = ProfileSectionEnumNext(sections)) s_presets.push_back(ReadPreset(profile, name));
    return !s_presets.empty();
}

uint32_t SndCountEnvironments() { return uint32_t(s_presets.size()); }
const SndEnvironment& SndGetEnvironment() { return s_current; }

void SndBlendEnvironments(std::span<const SndEnvironmentRequest> requests) {
    if (requests.empty()) return;  // the last reverb stays
    SndEnvironment blend;
    for (const auto& field : kLevels) blend.*field.member = Blend(field, requests);
    for (const auto& field : kNumbers) blend.*field.member = Blend(field, requests);
    if (Assign(s_current, blend)) SndSendEnvironment();
}

void SndSendEnvironment() {
    if (SndGetEnvironmentEffects()) SndDevice().SetListenerEnvironment(s_current);
}

void SndSetEnvironmentOff() {
    s_current = kNoRoom;
    SndDevice().SetListenerEnvironment(s_current);
}

void SndEnvironmentsShutdown() {
    s_presets.clear();
    s_current = kNoRoom;
    s_globalOcclusion = {};
}

void SndSetSightQuery(SndSightQuery query) { s_querySight = query; }
void SndGlobalOcclusionFade(float target, uint32_t ms) { s_globalOcclusion.Start(target, ms); }

void SndOcclusionStep() {
    s_globalOcclusion.Step();
    s_wallChecks = 0;
}

// Returns how much of the voice gets through the walls, from 0 to 1. Without walls in between, this is 1.
float SndOcclusion::ShareThroughWalls(const Vec3& position) {
    if (!s_querySight || !SndGetEnvironmentEffects() || SndGetVoiceLevel() < kLowestQualityForWallChecks) return 1;
    const Vec3 ear = SndListenerPosition() - Vec3{0, 0, kEarHeight};  // z falls upwards
    const float squared = Vec3LengthSquared(position - ear);
    const bool isFar = squared > kNeverOccludedWithin * kNeverOccludedWithin;
    if (!isFar) return 1;
    const bool isFirst = !m_nextWallCheck;
    // A voice that has to wait for one of the next frames counts as free of walls until then.
    if (s_wallChecks >= kWallChecksPerFrame && !isFirst) return 1;
    ++s_wallChecks;
    // A random delay, so that the voices don't all look for walls in the same frame.
    m_nextWallCheck = SndTimeOfUpdate() + uint32_t(RandomRangeInt(1500, 2000));

    // An obstacle close to the sound is probably the object that makes it, and doesn't muffle it.
    constexpr float kOwnBody = 0.75f;
    if (s_querySight(ear, position).value_or(1) >= kOwnBody) return 1;
    // Walls let 0.4 of a near sound through, and 0.2 of a sound at kMostOccludedBeyond. The near limit is only
    // subtracted in this constant, and not from the distance.
    constexpr float kOneAtFullDistance =
        1 / (kMostOccludedBeyond * kMostOccludedBeyond - kNeverOccludedWithin * kNeverOccludedWithin);
    return 0.4f - 0.2f * std::min(squared * kOneAtFullDistance, 1.f);
}

const SndVoiceEnvironment& SndOcclusion::Update(const Vec3& position, int32_t roomSend) {
    const int32_t send = SndGetEnvironmentEffects() ? roomSend : kSndSilence;
    m_environment.room = std::clamp(send, kSndSilence, 1000);  // EAX allows a higher `room` than `roomHf`
    m_environment.roomHf = std::clamp(send, kSndSilence, 0);

    const bool isFirst = !m_nextWallCheck;
    const bool isDue =
        isFirst || int32_t(SndTimeOfUpdate() - *m_nextWallCheck) > 0;  // signed, because times wrap around
    if (isDue) m_target = ShareThroughWalls(position);
    // A silenced voice fades in from the faintest audible level.
    const float current = std::max(SndMbToVolume(m_environment.occlusion), 0.01f);
    const float largestChange = 0.5f * float(SndMsSinceLastUpdate()) / 1000;
    const float level = isFirst ? m_target : std::clamp(m_target, current - largestChange, current + largestChange);
    // In mB, the lower value is the one that muffles more.
    m_environment.occlusion = std::min(SndVolumeToMb(std::min(level, 1.f)), s_globalOcclusion.Current());
    return m_environment;
}
