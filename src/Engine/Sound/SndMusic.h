// Plays one piece of music at a time, from the music plug-in or from a file. A new piece makes the current one fade
// out, and then begins. If several pieces are waiting, only the newest is played.
#pragma once

#include <array>

#include "Base/rtl/Handle.h"
#include "Engine/Sound/Device/SndParams.h"

// Closing the handle fades the music out.
struct HMusicRec : HandleRec {};
using HMusic = HMusicRec*;
HMusic SndMusicOpen(const char16_t* fileName, const SndPlayParams& params);
bool SndMusicIsPlaying(HMusic music);  // also true while the music waits for its turn
void SndMusicSetVolume(HMusic music, float volume);
void SndMusicSetTransition(const std::array<int32_t, 3>& values);  // passed to the music plug-in when it next starts

void SndMusicStop();
void SndMusicFadeOut(uint32_t ms);  // at most 3500
void SndMusicDestroyAll();
void SndMusicOnChannelChanged(uint32_t channel);
void SndMusicUpdate();
