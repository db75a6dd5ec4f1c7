// The regions of the game's districts, from 0 to 6, and the languages that are spoken in each region.
#pragma once

#include <span>

#include "Platform/OsLocale.h"

constexpr int32_t kDistrictRegions = 7;

// Returns whether players of region `a` can meet in region `b`, which may also be kGcAnyRegion.
bool DistrictRegionsCompatible(int32_t a, int32_t b);
std::span<const OsLanguage> DistrictRegionLanguages(int32_t region);
// Returns English if `language` isn't spoken there.
OsLanguage DistrictLanguageForRegion(int32_t region, OsLanguage language);
