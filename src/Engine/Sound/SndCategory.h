// Categories: kinds of sounds, each with its own loudness and a limit on how many of them play at once.
#pragma once

#include "Base/rtl/NameKey.h"
#include "Engine/Sound/Device/SndParams.h"

constexpr uint32_t kSndCategoryDefault = NameKey("default"), kSndCategoryMusic = NameKey("music");

// The flags for each 3D mode, which a category or a script chooses: without a position, at the script's position, or
// moving with the script.
constexpr uint32_t kSnd3dModes[] = {0, kSnd3d | kSndHasDistanceScale, kSnd3d | kSndHasDistanceScale | kSndMoving};

struct SndCategory {
    int32_t volume = 0;   // in mB
    int32_t effects = 0;  // reverb send, in mB
    uint32_t minSounds = 0, maxSounds = 0;
    uint32_t channel = 0;  // the SndChannel of sounds that don't choose one
    uint32_t mode3d = 0;   // index in kSnd3dModes
    bool isSolo = false;   // only solo categories can play, if there are any
    bool isMute = false;

    uint32_t cap = 0;  // from minSounds to maxSounds: the more voices are free, the higher
    uint32_t playing = 0;
};

// Returns the default category if there is none for `key`. The reference stays valid until the shutdown.
SndCategory& SndCategoryGet(uint32_t key);
void SndUpdateCategoryCaps(float freeShare);  // 1 with all voices free, 0 with none
void SndCategoriesShutdown();
