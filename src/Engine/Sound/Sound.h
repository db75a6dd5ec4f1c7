// Plays sound effects, ambient sound and music. A file is MP3, or a script that plays other files; callers needn't know
// which.
//
//     SndPlay(FileIdToName(kClick), kSndChannelInterface | kSndNoHandle);
//     HSound fire = SndPlay3d(name, kSndChannelWorld | kSndLoop, place);
//
//     SndSetListener(ear, direction);  // every frame
//     SndUpdate();
//
//     HandleClose(fire);  // ends a loop or a script; any other sound plays to its end
//
// Playing never fails. If a sound is missing or too far away, or if too many are playing, the caller gets a handle that
// isn't active. The same happens before SndStartup, so other modules can run without sound. Only the game thread may
// call these functions.
#pragma once

#include <optional>

#include "Base/rtl/Handle.h"
#include "Base/rtl/NameKey.h"
#include "Engine/Sound/Device/SndParams.h"

// Startup and shutdown.
enum class SndDeviceType : uint32_t {
    kChoose,  // depends on SndSetHardware
    kKit,     // mixes in software
    kDirectSound,
    kMute,  // silent, but sounds last as long as usual
    kNone,
};
void SndSetDeviceType(SndDeviceType type);
void SndSetWindow(void* window);  // needed by kKit and kDirectSound
void SndLoadCategories(const char16_t* fileName);
bool SndLoadEnvironments(const char16_t* fileName);  // reverb presets for scripts. Returns whether there are any
void SndStartup(uint32_t seed);                      // `seed` is for the scripts' random numbers; 0: chooses one
void SndShutdown();
void SndUpdate();
void SndSetFocus(bool isActive);  // whether the program's window has the focus

// Playing. `flags` combines a channel with flags of SndParams.h. With kSndNoHandle, these functions return null.
struct HSoundRec : HandleRec {};
using HSound = HSoundRec*;
HSound SndPlay(const char16_t* fileName, uint32_t flags);
// `distanceScale` replaces the scale of the distance model (SndSetDistanceModel), unless it is 0.
HSound SndPlay3d(const char16_t* fileName, uint32_t flags, const Vec3& position, float distanceScale = 0);
HSound SndCreate(const char16_t* fileName, const SndPlayParams& params);
void SndStop(HSound sound, uint32_t fadeMs);  // the caller still has to close the handle
void SndStopAll(uint32_t fadeMs);
void SndDetach(HSound sound);  // the sound plays on, even when the handle is closed

bool SndIsActive(HSound sound);
bool SndSetSoundPosition(HSound sound, const Vec3& position);  // needs kSndMoving. Returns false if the sound has ended
void SndSetSoundVolume(HSound sound, float volume);            // 0 to 1
float SndGetSoundLevel(HSound sound);                          // how loud the sound is now, 0 to 0.4; needs kSndMetered
void SndSetScriptValue(HSound sound, uint32_t key, int32_t value);

// The listener, distances and walls.
void SndSetListener(const Vec3& position, const Vec3& front);
// A sound has its full volume up to a distance of `minFactor * scale`, and gets fainter up to `maxFactor * scale`.
// These are 324 and 108,000 units until the first call.
void SndSetDistanceModel(float rolloff, float minFactor, float maxFactor, float scale);
// Finds the first obstacle that muffles a sound. Returns where it is on the way from `from` to `to`, from 0 to 1, or
// nothing if the way is free. The map sets its query when it is loaded, and resets the query to null when it is
// unloaded.
using SndSightQuery = std::optional<float> (*)(const Vec3& from, const Vec3& to);
constexpr uint32_t kSndSightFlags = 28;  // what counts as an obstacle: all of MapSightOptions
void SndSetSightQuery(SndSightQuery query);

// The player's options. Volumes go from 0 to 1.
void SndSetVolume(uint32_t channel, float volume);
float SndGetVolume(uint32_t channel);
void SndFadeChannelVolume(uint32_t channel, uint32_t ms, float target);  // a factor on top of the player's volume
void SndSetVoiceLevel(int32_t level);                                    // 0 to 4: how much work sound may take
int32_t SndGetVoiceLevel();
void SndSetHardware(bool isOn);  // whether the sound card mixes; a change restarts the device
bool SndGetHardware();
bool SndCanUseHardware();
void SndSetEnvironmentEffects(bool isOn);
bool SndGetEnvironmentEffects();
bool SndHasEnvironmentEffects();  // whether the sound card has any
void SndSetPlayInBackground(bool isOn);
bool SndGetPlayInBackground();
void SndSetForceStereo(bool isOn);
void SndResetOptions();

// Values that the game and all scripts share. A value that was never set is 0.
enum SndGlobalKey : uint32_t {
    kSndKeyDev = NameKey("dev"),  // 0 from SndStartup on; only scripts use it
    kSndKeyMusicMode = NameKey("eventid"),
    kSndKeyMusicBits = NameKey("evtparm"),
    kSndKeyMapMusic = NameKey("mission"),
    // These choose how the sound kit plays. Set them before SndStartup.
    kSndKeyAsio = NameKey("asio"),
    kSndKeyWinMm = NameKey("winmm"),
    kSndKeyFastBuffers = NameKey("fastbuf"),
    kSndKeyKeepSpeakerMode = NameKey("multisp"),
};
void SndSetGlobalValue(uint32_t key, int32_t value);
int32_t SndGetGlobalValue(uint32_t key);
// Tells the music's scripts what is going on, such as a battle, and with `bits` which theme to play.
void SndSetMusicState(int32_t mode, int32_t bits = 0);
int32_t SndGetMusicMode();
void SndSetMapMusic(int32_t map);

// Watchers are functions of the game, which scripts call by a key. If several have the same key, only the oldest is
// called, and the oldest is removed first.
using SndScriptCallback = void (*)(UserWord user);
void SndAddGlobalWatcher(SndScriptCallback callback, uint32_t key, UserWord user = 0);
void SndRemoveGlobalWatcher(uint32_t key);
void SndFireWatcher(uint32_t key);

// For the audio options and the performance display.
enum class SndPluginState : int32_t { kNone, kUnusable, kIdle, kPlaying };
SndPluginState SndGetPluginState();
enum class SndStat : uint32_t { kVoices, kStreams, kScripts, kCacheMisses /* always 0 */, kDecodes };
int32_t SndGetStat(SndStat stat);
float SndGetVoicePressure();  // despite its name, the share of free voices: 1 with all free, 0 with none
bool SndIsOff();
