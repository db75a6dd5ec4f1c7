// The music plug-in: a library that players may install, which composes music while they play. A music file is opened
// only if the plug-in doesn't start. Each start returns a number for the play; calls with the number of an earlier play
// do nothing. The game thread loads and unloads the plug-in while the decode thread isn't running. Both threads may
// call the other functions.
#pragma once

#include <span>

#include "Engine/Sound/Device/SndDevice.h"

// What the plug-in is told about the game, so that its music fits.
struct SndMusicState {
    int32_t version = 1;
    int32_t mode = 0;
    int32_t mapMusic = 0;
    int32_t transition[3] = {};
};

// The functions that the library exports under these names.
extern "C" {
int32_t ArtistryInitialize();
void ArtistryDestroy();
void ArtistrySetLogging(int32_t isOn);  // never called, but required
int32_t ArtistryStart(const SndMusicState* state);
void ArtistryStop();
int32_t ArtistryGetFormat(SndFormat* format);
uint32_t ArtistryGetData(void* samples, uint32_t bytes);  // returns the number of bytes written
int32_t ArtistryGetVolume();                              // in mB
}

bool SndPluginLoad();
void SndPluginUnload();
uint32_t SndPluginStart(const SndMusicState& state);  // 0: the plug-in doesn't play
void SndPluginStop(uint32_t play);
bool SndPluginGetFormat(uint32_t play, SndFormat& format);
size_t SndPluginGetData(uint32_t play, std::span<uint8_t> room);
int32_t SndPluginGetVolume(uint32_t play);
