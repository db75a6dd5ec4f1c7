// The files that are downloaded in advance, by base id (FcApi.h). Files that the servers don't have are skipped.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

enum class ConstManifest {
    kStart,  // before the game's window opens
    kSoon,   // in the background, once the first screens are shown
    kLater,  // in the background, after everything else
};
std::span<const uint32_t> ConstManifestGet(ConstManifest which);

// Files of these manifests that other modules load, too.
constexpr uint32_t kSoundReverbsFile = 175191, kSoundCategoriesFile = 175192;
constexpr uint32_t kFireworkFlashesFile = 158346, kFireworkSoundFile = 158358, kFireworkStarsFile = 277110,
                   kFireworkTrailsFile = 33265;
