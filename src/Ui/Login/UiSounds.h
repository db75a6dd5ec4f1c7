// The sounds of the screens before the game.
#pragma once

#include "Engine/Archive/File.h"
#include "Ui/Kit/UiSound.h"

enum UiSound : uint32_t {
    kUiSoundHover = 175324,
    kUiSoundCard = 175326,
    kUiSoundClick = 175328,
    kUiSoundChoose = 175330,
    kUiSoundSlide = 175332,
    kUiSoundLetter = 175334,
};
inline void UiPlaySound(UiSound sound) { UiPlaySound(FileIdToName(sound)); }
