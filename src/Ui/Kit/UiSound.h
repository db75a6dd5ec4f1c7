// The sounds of the interface.
#pragma once

#include "Engine/Sound/Sound.h"

// `isUnique`: not while the same one is still heard.
inline void UiPlaySound(const char16_t* fileName, bool isUnique = false) {
    SndPlay(fileName, kSndChannelInterface | kSndImportant | kSndNoHandle | (isUnique ? kSndUnique : 0));
}
