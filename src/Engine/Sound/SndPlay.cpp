// The part of Sound.h that plays sounds and controls them by their handles.

#include "Base/rtl/Log.h"
#include "Engine/Sound/SndCache.h"

namespace {

constexpr uint32_t kKey = HandleKey("asnd");
constexpr uint32_t kInternalFlags = kSndMusicFromFile | kSndCounted | kSndStreamed | kSndUnowned;
constexpr uint32_t kOnlyForSndCreate = kSndHasVolume | kSndHasPan | kSndHasPitch;  // only SndCreate takes the values
constexpr uint32_t kPlaced = kSnd3d | kSndHasDistanceScale;

CSoundImp* VoiceOf(HSound sound) {
    EdCheck(sound);
    return HandleGet<CSoundHandle>(sound, kKey)->voice;
}

}  // namespace

HSound SndCreate(const char16_t* fileName, const SndPlayParams& wanted) {
    SndPlayParams params = wanted;
    uint32_t& flags = params.flags;
    EdCheck(fileName && (flags & kSndChannelMask) < kSndChannels && !(flags & kSndNoHandle && flags & kSndLoop));
    if (flags & kSndNoHandle) flags |= kSndUnowned;  // scripts pass this flag on to their sounds
    if (params.distanceScale == 0) flags &= ~kSndHasDistanceScale;
    if (flags & kSndHasPan) flags &= ~kSnd3d;

    CSoundHandle* handle = flags & kSndNoHandle ? nullptr : new CSoundHandle;
    if (!SndIsOff()) SndCacheRequest(fileName, handle, params);
    return handle ? HandleCreate<HSound>(handle, "HSound", kKey) : nullptr;
}

HSound SndPlay(const char16_t* fileName, uint32_t flags) {
    EdCheck(!(flags & (kInternalFlags | kOnlyForSndCreate | kPlaced | kSndMoving)));
    return SndCreate(fileName, {.flags = flags});
}

HSound SndPlay3d(const char16_t* fileName, uint32_t flags, const Vec3& position, float distanceScale) {
    EdCheck(!(flags & (kInternalFlags | kOnlyForSndCreate)));
    return SndCreate(fileName, {.flags = flags | kPlaced, .distanceScale = distanceScale, .position = position});
}

void SndStop(HSound sound, uint32_t fadeMs) {
    CSoundImp* voice = VoiceOf(sound);
    if (!voice) return;
    if (voice->AttachedScript()) SndScriptStop(voice->AttachedScript(), fadeMs);
    if (fadeMs) voice->FadeOut(fadeMs);
    delete voice;
}

void SndDetach(HSound sound) {
    if (CSoundImp* voice = VoiceOf(sound)) voice->DetachHandle();
}

bool SndIsActive(HSound sound) { return VoiceOf(sound) != nullptr; }

bool SndSetSoundPosition(HSound sound, const Vec3& position) {
    CSoundImp* voice = VoiceOf(sound);
    if (voice) voice->SetPosition(position);
    return voice != nullptr;
}

void SndSetSoundVolume(HSound sound, float volume) {
    if (!(volume >= 0 && volume <= 1)) return LogPrintf(kLogProblem, "Sound: A sound can't have the volume %f", volume);
    if (CSoundImp* voice = VoiceOf(sound)) voice->SetVolume(volume);
}

float SndGetSoundLevel(HSound sound) {
    const CSoundImp* voice = VoiceOf(sound);
    return voice ? voice->GetLoudness() : 0;
}

void SndSetScriptValue(HSound sound, uint32_t key, int32_t value) {
    if (const CSoundImp* voice = VoiceOf(sound); voice && voice->AttachedScript())
        SndScriptSetValue(voice->AttachedScript(), key, value);
}
