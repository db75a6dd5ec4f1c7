// Until there is a device, nothing plays.
#include "Engine/Sound/Sound.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

void SndSetDeviceType(SndDeviceType type) {}
void SndSetWindow(void* window) {}
void SndLoadCategories(const char16_t* fileName) {}
bool SndLoadEnvironments(const char16_t* fileName) { return {}; }
void SndStartup(uint32_t seed) {}
void SndShutdown() {}
void SndUpdate() {}
void SndSetFocus(bool isActive) {}
HSound SndPlay(const char16_t* fileName, uint32_t flags) {
    return flags & kSndNoHandle ? nullptr : HandleCreate<HSound>(new HandleObject, "HSound", 0);
}
HSound SndPlay3d(const char16_t* fileName, uint32_t flags, const Vec3& position, float distanceScale) {
    return flags & kSndNoHandle ? nullptr : HandleCreate<HSound>(new HandleObject, "HSound", 0);
}
HSound SndCreate(const char16_t* fileName, const SndPlayParams& params) { return {}; }
void SndStop(HSound sound, uint32_t fadeMs) {}
void SndStopAll(uint32_t fadeMs) {}
void SndDetach(HSound sound) {}
bool SndIsActive(HSound sound) { return {}; }
bool SndSetSoundPosition(HSound sound, const Vec3& position) { return {}; }
void SndSetSoundVolume(HSound sound, float volume) {}
float SndGetSoundLevel(HSound sound) { return {}; }
void SndSetScriptValue(HSound sound, uint32_t key, int32_t value) {}
void SndSetListener(const Vec3& position, const Vec3& front) {}
void SndSetDistanceModel(float rolloff, float minFactor, float maxFactor, float scale) {}
void SndSetSightQuery(SndSightQuery query) {}
void SndSetVolume(uint32_t channel, float volume) {}
float SndGetVolume(uint32_t channel) { return {}; }
void SndFadeChannelVolume(uint32_t channel, uint32_t ms, float target) {}
void SndSetVoiceLevel(int32_t level) {}
int32_t SndGetVoiceLevel() { return {}; }
bool SndSetHardware(bool isOn) { return {}; }
bool SndGetHardware() { return {}; }
bool SndCanUseHardware() { return {}; }
void SndSetEnvironmentEffects(bool isOn) {}
bool SndGetEnvironmentEffects() { return {}; }
bool SndHasEnvironmentEffects() { return {}; }
void SndSetPlayInBackground(bool isOn) {}
bool SndGetPlayInBackground() { return {}; }
void SndSetForceStereo(bool isOn) {}
void SndResetOptions() {}
void SndSetGlobalValue(uint32_t key, int32_t value) {}
int32_t SndGetGlobalValue(uint32_t key) { return {}; }
void SndSetMusicState(int32_t mode, int32_t bits) {}
int32_t SndGetMusicMode() { return {}; }
void SndSetMapMusic(int32_t value) {}
void SndAddGlobalWatcher(SndWatcherProc callback, uint32_t key, UserWord user) {}
void SndRemoveGlobalWatcher(uint32_t key) {}
void SndFireWatcher(uint32_t key) {}
SndPluginState SndGetPluginState() { return {}; }
int32_t SndGetStat(SndStat stat) { return {}; }
float SndGetVoicePressure() { return {}; }
bool SndIsOff() { return {}; }
