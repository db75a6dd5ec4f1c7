// The sounds of the interface.
#pragma once

#include "Engine/Archive/File.h"
#include "Engine/Sound/Sound.h"

// `isUnique`: not while the same one is still heard.
inline void UiPlaySound(const char16_t* fileName, bool isUnique = false) {
    SndPlay(fileName, kSndChannelInterface | kSndImportant | kSndNoHandle | (isUnique ? kSndUnique : 0));
}

// Those of the screens before the game.
enum UiSound : uint32_t {
    kUiSoundHover = 175324,
    kUiSoundCard = 175326,
    kUiSoundClick = 175328,
    kUiSoundChoose = 175330,
    kUiSoundSlide = 175332,
    kUiSoundLetter = 175334,
};
inline void UiPlaySound(UiSound sound) { UiPlaySound(FileIdToName(sound)); }
