// Plays the sounds of the interface.
#pragma once

#include "Engine/Sound/Sound.h"

// If `isUnique` is true, does nothing while the same sound is still playing.
inline void UiPlaySound(const char16_t* fileName, bool isUnique = false) {
    SndPlay(fileName, kSndChannelInterface | kSndImportant | kSndNoHandle | (isUnique ? kSndUnique : 0));
}
