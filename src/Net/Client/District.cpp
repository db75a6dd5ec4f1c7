#include "Net/Client/District.h"

#include <algorithm>

#include "Net/Client/GcTravel.h"

namespace {

// Players can meet if their regions belong to the same group.
constexpr int32_t kRegionGroups[kDistrictRegions] = {0, 0, 0, 0, 0, 1, 2};
constexpr int32_t kGroupMeantByAnyRegion = 0;  // kGcAnyRegion stands for all regions of this group

constexpr int32_t kEurope = 2;
constexpr OsLanguage kEuropean[] = {OsLanguage::kEnglish, OsLanguage::kFrench,  OsLanguage::kGerman,
                                    OsLanguage::kItalian, OsLanguage::kSpanish, OsLanguage::kPolish,
                                    OsLanguage::kRussian};
constexpr OsLanguage kOthers[] = {OsLanguage::kEnglish};

bool IsRegion(int32_t region) { return region >= 0 && region < kDistrictRegions; }

}  // namespace

bool DistrictRegionsCompatible(int32_t a, int32_t b) {
    if (!IsRegion(a)) return false;
    if (b == kGcAnyRegion) return kRegionGroups[a] == kGroupMeantByAnyRegion;
    return IsRegion(b) && kRegionGroups[a] == kRegionGroups[b];
}

std::span<const OsLanguage> DistrictRegionLanguages(int32_t region) {
    if (region == kEurope) return kEuropean;
    return kOthers;
}

OsLanguage DistrictLanguageForRegion(int32_t region, OsLanguage language) {
    auto spoken = DistrictRegionLanguages(region);
    return std::ranges::find(spoken, language) != spoken.end() ? language : OsLanguage::kEnglish;
}
