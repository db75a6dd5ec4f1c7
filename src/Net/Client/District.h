// The regions that the game's districts belong to, and the languages spoken there. The regions are America (0), Korea,
// Europe, Taiwan, Japan, and two in China (5 and 6).
#pragma once

#include <span>

#include "Platform/OsLocale.h"

constexpr int32_t kDistrictRegions = 7;

// Whether players of region `a` can meet in `b`, which may also be kGcAnyRegion.
bool DistrictRegionsCompatible(int32_t a, int32_t b);
std::span<const OsLanguage> DistrictRegionLanguages(int32_t region);
OsLanguage DistrictLanguageForRegion(int32_t region, OsLanguage language);  // English if `language` isn't spoken there
