// The regions that the game's districts belong to, 0 to 6, and the languages spoken there.
#pragma once

#include <span>

#include "Platform/OsLocale.h"

constexpr int32_t kDistrictRegions = 7;

// Whether players of region `a` can meet in `b`, which may also be kGcAnyRegion.
bool DistrictRegionsCompatible(int32_t a, int32_t b);
std::span<const OsLanguage> DistrictRegionLanguages(int32_t region);
OsLanguage DistrictLanguageForRegion(int32_t region, OsLanguage language);  // English if `language` isn't spoken there
