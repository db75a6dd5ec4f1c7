// Sound: effects, surroundings and music. A file is MP3, or a script that plays other files; the caller needn't know.
//
//     SndPlay(FileIdToName(kClick), kSndChannelInterface | kSndNoHandle);
//     HSound fire = SndPlay3d(name, kSndChannelWorld | kSndLoop, place);
//
//     SndSetListener(ear, direction);  // every frame
//     SndUpdate();
//
//     HandleClose(fire);  // ends a loop or a script; any other sound plays to its end
//
// Playing never fails: a sound that is missing, too far away or one too many has a handle that isn't active. So has
// every sound before SndStartup, which lets other modules run without any. For the game thread.
#pragma once

#include <optional>

#include "Base/rtl/Handle.h"
#include "Base/rtl/NameKey.h"
#include "Engine/Sound/Device/SndParams.h"

// Start and end.
enum class SndDeviceType : uint32_t {
    kChoose,  // by SndSetHardware
    kKit,
    kDirectSound,
    kMute,  // silent, but sounds take their time
    kNone,
};
void SndSetDeviceType(SndDeviceType type);
void SndSetWindow(void* window);  // the devices that are heard need one
void SndLoadCategories(const char16_t* fileName);
bool SndLoadEnvironments(const char16_t* fileName);
void SndStartup(uint32_t seed);  // of the scripts' random numbers; 0: any
void SndShutdown();
void SndUpdate();
void SndSetFocus(bool isActive);  // of the program's window

// Playing. The flags are a channel and those of SndParams.h. With kSndNoHandle the result is null.
struct HSoundRec : HandleRec {};
using HSound = HSoundRec*;
HSound SndPlay(const char16_t* fileName, uint32_t flags);
// It is at full volume within 0.3 times the scale. 0: the scale of the distance model.
HSound SndPlay3d(const char16_t* fileName, uint32_t flags, const Vec3& position, float distanceScale = 0);
HSound SndCreate(const char16_t* fileName, const SndPlayParams& params);
void SndStop(HSound sound, uint32_t fadeMs);  // the handle is still to be closed
void SndStopAll(uint32_t fadeMs);
void SndDetach(HSound sound);  // it plays on, whatever becomes of the handle

bool SndIsActive(HSound sound);
bool SndSetSoundPosition(HSound sound, const Vec3& position);  // with kSndMoving. False: it has ended
void SndSetSoundVolume(HSound sound, float volume);            // 0 to 1
float SndGetSoundLevel(HSound sound);                          // with kSndMetered: how loud it is now, 0 to 0.4
void SndSetScriptValue(HSound sound, uint32_t key, int32_t value);

// The world.
void SndSetListener(const Vec3& position, const Vec3& front);
void SndSetDistanceModel(float rolloff, float minFactor, float maxFactor, float scale);
// What muffles sounds behind walls: the share of the way at which something stands between two points, if anything
// does. The map gives it while it is loaded, and null afterwards.
using SndSightQuery = std::optional<float> (*)(const Vec3& from, const Vec3& to);
constexpr uint32_t kSndSightFlags = 28;  // what the map is to look at
void SndSetSightQuery(SndSightQuery query);

// The player's options. Volumes go from 0 to 1.
void SndSetVolume(uint32_t channel, float volume);
float SndGetVolume(uint32_t channel);
void SndFadeChannelVolume(uint32_t channel, uint32_t ms, float target);  // a factor on top of the player's volume
void SndSetVoiceLevel(int32_t level);                                    // 0 to 4: how much work sound may take
int32_t SndGetVoiceLevel();
bool SndSetHardware(bool isOn);  // a change starts the device anew. True: sound is off
bool SndGetHardware();
bool SndCanUseHardware();
void SndSetEnvironmentEffects(bool isOn);
bool SndGetEnvironmentEffects();
bool SndHasEnvironmentEffects();
void SndSetPlayInBackground(bool isOn);
bool SndGetPlayInBackground();
void SndSetForceStereo(bool isOn);
void SndResetOptions();

// Values that the game and all scripts share. One that was never set is 0.
enum SndGlobalKey : uint32_t {
    kSndKeyStarted = NameKey("dev"),
    kSndKeyMusicMode = NameKey("eventid"),
    kSndKeyMusicBits = NameKey("evtparm"),
    kSndKeyMapMusic = NameKey("mission"),
    // Set before the start, these choose how the kit plays.
    kSndKeyAsio = NameKey("asio"),
    kSndKeyWinMm = NameKey("winmm"),
    kSndKeyFastBuffers = NameKey("fastbuf"),
    kSndKeyKeepSpeakerMode = NameKey("multisp"),
};
void SndSetGlobalValue(uint32_t key, int32_t value);
int32_t SndGetGlobalValue(uint32_t key);
void SndSetMusicState(int32_t mode, int32_t bits);
int32_t SndGetMusicMode();
void SndSetMapMusic(int32_t value);

// Scripts call the game by a key. Of several watchers with one key, calling and removing both mean the oldest.
using SndWatcherProc = void (*)(UserWord user);
void SndAddGlobalWatcher(SndWatcherProc callback, uint32_t key, UserWord user);
void SndRemoveGlobalWatcher(uint32_t key);
void SndFireWatcher(uint32_t key);

// For the windows that tell how sound is doing.
enum class SndPluginState : int32_t { kNone, kUnusable, kIdle, kPlaying };
SndPluginState SndGetPluginState();
enum class SndStat : uint32_t { kVoices, kStreams, kScripts, kCacheMisses /* always 0 */, kDecodes };
int32_t SndGetStat(SndStat stat);
float SndGetVoicePressure();  // 1 with all voices free, 0 with none
bool SndIsOff();
