// Music: one stream at a time, from the plug-in or from a file. A new piece has the current one fade out, and begins
// when that has ended. Of several that wait, only the newest is played.
#pragma once

#include <array>

#include "Base/rtl/Handle.h"
#include "Engine/Sound/Device/SndParams.h"

// Closing the handle fades the music out.
struct HMusicRec : HandleRec {};
using HMusic = HMusicRec*;
HMusic SndMusicOpen(const char16_t* fileName, const SndPlayParams& params);
bool SndMusicIsPlaying(HMusic music);  // also while it waits
void SndMusicSetVolume(HMusic music, float volume);
void SndMusicSetTransition(const std::array<int32_t, 3>& values);  // for the plug-in, at its next start

void SndMusicStop();
void SndMusicFadeOut(uint32_t ms);  // at most 3500
void SndMusicDestroyAll();
void SndMusicOnChannelChanged(uint32_t channel);
void SndMusicUpdate();
