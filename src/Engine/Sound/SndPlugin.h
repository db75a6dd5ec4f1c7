// The music plug-in: a library that players may install, which composes while they play. It is asked before any music
// file is opened. A play has a number, and calls with an older one do nothing. For both threads.
#pragma once

#include <span>

#include "Engine/Sound/Device/SndDevice.h"

// What it composes for.
struct SndMusicState {
    int32_t version = 1;
    int32_t mode = 0;
    int32_t mapMusic = 0;
    int32_t transition[3] = {};
};

// What the library exports, by these names.
extern "C" {
int32_t ArtistryInitialize();
void ArtistryDestroy();
void ArtistrySetLogging(int32_t isOn);
int32_t ArtistryStart(const SndMusicState* state);
void ArtistryStop();
int32_t ArtistryGetFormat(SndFormat* format);
uint32_t ArtistryGetData(void* samples, uint32_t bytes);  // the bytes that it has written
int32_t ArtistryGetVolume();
}

bool SndPluginLoad();
void SndPluginUnload();
uint32_t SndPluginStart(const SndMusicState& state);  // 0: it doesn't play
void SndPluginStop(uint32_t play);
bool SndPluginGetFormat(uint32_t play, SndFormat& format);
size_t SndPluginGetData(uint32_t play, std::span<uint8_t> room);
int32_t SndPluginGetVolume(uint32_t play);
