// Content that the downloader fetches ahead, by base id. What the servers don't have is left out.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

enum class ConstManifest {
    kStart,  // before the game has its window
    kSoon,   // in the background, from the first screens on
    kLater,  // the same, after everything else
};
std::span<const uint32_t> ConstManifestGet(ConstManifest which);

constexpr uint32_t kFireworkFlashes = 158346, kFireworkSound = 158358, kFireworkStars = 277110, kFireworkTrails = 33265;
