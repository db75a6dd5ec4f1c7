// Categories: kinds of sounds, each with its own loudness and a cap on how many of it play at once.
#pragma once

#include "Base/rtl/NameKey.h"
#include "Engine/Sound/Device/SndParams.h"

constexpr uint32_t kSndCategoryDefault = NameKey("default"), kSndCategoryMusic = NameKey("music");

// Where scripts put a sound, by its category's or their own word: nowhere, at their place, or moving with them.
constexpr uint32_t kSnd3dModes[] = {0, kSnd3d | kSndHasDistanceScale, kSnd3d | kSndHasDistanceScale | kSndMoving};

struct SndCategory {
    int32_t volume = 0;
    int32_t effects = 0;  // what goes into the room
    uint32_t minSounds = 0, maxSounds = 0;
    uint32_t soundType = 0;  // the channel of sounds that name none
    uint32_t mode3d = 0;
    bool isSolo = false, isMute = false;

    uint32_t cap = 0;  // between the two counts, by how many voices are free
    uint32_t playing = 0;
};

SndCategory& SndCategoryGet(uint32_t key);  // the default one for a key without any; it stays until the shutdown
void SndUpdateCategoryCaps(float pressure);
void SndCategoriesShutdown();
