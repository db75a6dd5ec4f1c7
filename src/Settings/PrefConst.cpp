#include "Settings/PrefConst.h"

#include <array>
#include <utility>

#include "Base/rtl/EdAssert.h"
#include "Engine/Text/Text.h"
#include "Platform/OsLocale.h"

namespace {

constexpr PrefScope kAccount = PrefScope::kAccount, kCharacter = PrefScope::kCharacter, kLocal = PrefScope::kLocal;
constexpr bool kOn = true, kOff = false;

constexpr PrefFlagDef kFlags[] = {
    {72},  // 0
    {73},
    {17},  // kPrefFilterStrictly
    {16},  // kPrefFilterNothing
    {31},  // kPrefHideAllianceChat
    {35},
    {18},                   // kPrefHideEmotes
    {19},                   // kPrefHideGuildChat
    {20},                   // kPrefHideNearbyChat
    {21},                   // kPrefHideTeamChat
    {22},                   // 10: kPrefHideTradeChat
    {36, kOn, kCharacter},  // kPrefDeckShowsAttributes
    {58, kOn, kCharacter},  // kPrefDeckShowsPool
    {10, kOn, kCharacter},  // kPrefShowWeaponSet0
    {11, kOn, kCharacter},
    {12, kOn, kCharacter},
    {13, kOn, kCharacter},
    {48},       // kPrefShowSkillsInFloaters
    {76, kOn},  // kPrefShowKoreanRatings
    {49, kOn, kLocal, u"LanguageAudioMatchText"},
    {40, kOff, kLocal, u"AutoHideUi"},  // 20
    {9, kOn},                           // kPrefMouseActs
    {5},                                // kPrefMouseInvertVertical
    {3, kOn},                           // kPrefMouseWalks
    {47, kOn},                          // kPrefObserveOverview
    {38},
    {37},
    {63},
    {64},
    {65},
    {66},  // 30
    {67},
    {68},
    {69},
    {70},
    {71},
    {30},
    {79},  // kPrefOfferConciseText
    {53},
    {54},
    {55},  // 40
    {56},
    {57},
    {52},
    {1, kOff, kLocal, u"PostProcess"},
    {15, kOn, kLocal, u"EmailAddress"},  // kPrefRememberAccount
    {2, kOff, kLocal, u"Windowed"},
    {4, kOn},  // kPrefNeverChatted
    {6, kOn, kCharacter},
    {7, kOff, kCharacter},  // kPrefShowLevelPoints
    {77, kOn},              // 50: kPrefConciseText
    {43},                   // kPrefHideEffectTips
    {42},                   // kPrefHideHotkeyTips
    {50},
    {34, kOff, kLocal, u"SoundEax"},
    {39, kOff, kLocal, u"SoundGlobalFocus"},
    {33, kOff, kLocal, u"SoundHardware3d"},
    {60, kOn},  // kPrefTargetInFront
    {75, kOn},  // kPrefTargetNearest
    {14, kOn},  // kPrefNameAllInMatches
    {78},       // 60: kPrefKeepFarNameTags
    {25, kOn},
    {26, kOn},
    {27, kOn},
    {28, kOn},
    {29, kOn, kLocal, u"VerticalSync"},
    {8},  // kPrefWalkDoubleTap
    {61, kOn, kLocal, u"WarnOnUrlLaunchGeneric"},
    {62, kOn, kLocal, u"WarnOnUrlLaunchWiki"},
    {41},       // kPrefEscapeKeepsWindows
    {74, kOn},  // 70
    {80, kOn, kLocal, u"MarketplaceDelistWarning"},
    {81, kOn, kLocal, u"MarketplaceOverdraftWarning"},
    {82, kOn, kLocal, u"SealedC0"},  // kPrefSealedChapter
    {83, kOn, kLocal, u"SealedC1"},
    {84, kOn, kLocal, u"SealedC2"},
    {85, kOn, kLocal, u"SealedC3"},
    {86, kOn, kLocal, u"SealedC4"},
    {87, kOff, kLocal, u"SoundOptimizeStereo"},
    {88, kOn},
    {89, kOff, kLocal, u"PortalAuth"},  // 80
    {90, kOff, kLocal, u"DisablePortal"},
    {91, kOff, kLocal, u"PlayerResolution"},
    {92, kOff, kLocal, u"WindowedFullscreen"},
    {93, kOff, kLocal, u"NoLod"},
    {94},  // kPrefOnlyFriendsWhisper
};
static_assert(std::size(kFlags) == kPrefFlagCount);

uint32_t CheckTextLanguage(uint32_t language) {
    return language < uint32_t(OsLanguage::kCount) || language == kLanguageLast ? language
                                                                                : uint32_t(OsLocaleLanguage());
}

uint32_t CheckAudioLanguage(uint32_t language) {
    return LangIsValid(language) ? language : LangPickValid(uint32_t(OsLocaleLanguage()));
}

// A stored number that isn't in the mapping is read as the default. Some mappings only serve to list what is allowed.
constexpr PrefMapping kPartySort[] = {{1, 0}, {0, 1}};
constexpr PrefMapping kRarity[] = {{2, 2}, {0, 0}, {1, 1}};
constexpr PrefMapping kSortMethod[] = {{0, 0}, {1, 1}, {2, 2}, {3, 7}, {4, 3}, {5, 4}, {6, 5}, {7, 6}};
constexpr PrefMapping kViewMode[] = {{2, 2}, {0, 0}, {1, 1}};

constexpr uint32_t kNoLanguage = 18, kNoRegion = 7;  // no district has been visited yet

constexpr PrefValueDef kValues[] = {
    {.name = u"AutoTournPartySort", .id = 27, .scope = kAccount, .start = 1, .mapping = kPartySort},
    {.name = u"ChatState", .id = 16},
    {.name = u"ChatTab", .id = 14},
    // The regions are named like the languages. That does no harm: only local values are stored by name.
    {.name = u"DistrictLastVisitedLanguage", .id = 29, .scope = kAccount, .start = kNoLanguage},
    {.name = u"DistrictLastVisitedLanguage", .id = 30, .scope = kAccount, .start = kNoRegion},
    {.name = u"DistrictLastVisitedNonInternationalLanguage", .id = 31, .scope = kAccount, .start = kNoLanguage},
    {.name = u"DistrictLastVisitedNonInternationalLanguage", .id = 32, .scope = kAccount, .start = kNoRegion},
    {.name = u"FloaterScale", .id = 21, .isOutOfRangeFatal = true, .start = 50, .most = 100},
    {.name = u"FullscreenGamma", .id = 15, .most = 0x38000},
    {.name = u"InventoryBag", .id = 12, .isOutOfRangeFatal = true, .start = 1, .most = 5},
    {.name = u"Language", .id = 0, .isOutOfRangeFatal = true, .check = CheckTextLanguage},
    {.name = u"LanguageAudio", .id = 20, .isOutOfRangeFatal = true, .check = CheckAudioLanguage},
    {.name = u"LastDevice", .id = 13, .isOutOfRangeFatal = true, .most = 0xFFFF},
    {.name = u"Refresh", .id = 1},
    {.name = u"ScreenSizeX", .id = 2, .start = 1024, .least = 640},
    {.name = u"ScreenSizeY", .id = 3, .start = 768, .least = 480},
    {.name = u"SkillListFilterRarity", .id = 24, .scope = kAccount, .start = 2, .mapping = kRarity},
    {.name = u"SkillListSortMethod", .id = 25, .scope = kAccount, .mapping = kSortMethod},
    {.name = u"SkillListViewMode", .id = 26, .scope = kAccount, .start = 2, .mapping = kViewMode},
    {.name = u"SoundQuality", .id = 17, .isOutOfRangeFatal = true, .start = 2, .most = 4},
    {.name = u"StorageBagPage", .id = 23, .most = 9},
    {.name = u"Territory", .id = 22, .most = 6},
    {.name = u"TextureLod", .id = 4, .most = 2},
    {.name = u"TexFilterMode", .id = 28},
    {.name = u"VolBackground", .id = 9, .isOutOfRangeFatal = true, .start = 75, .most = 100},
    {.name = u"VolDialog", .id = 18, .isOutOfRangeFatal = true, .start = 75, .most = 100},
    {.name = u"VolEffect", .id = 10, .isOutOfRangeFatal = true, .start = 75, .most = 100},
    {.name = u"VolMusic", .id = 11, .isOutOfRangeFatal = true, .start = 75, .most = 100},
    {.name = u"VolUi", .id = 19, .isOutOfRangeFatal = true, .start = 75, .most = 100},
    {.name = u"Vote", .id = 33, .scope = kAccount},
    {.name = u"WindowPosX", .id = 5, .most = 0x7FFFFFFF},
    {.name = u"WindowPosY", .id = 6, .most = 0x7FFFFFFF},
    {.name = u"WindowSizeX", .id = 7, .start = 1024, .least = 20},
    {.name = u"WindowSizeY", .id = 8, .start = 768, .least = 20},
    {.name = u"SealedSeed", .id = 34},
    {.name = u"SealedCount", .id = 35},
};
static_assert(std::size(kValues) == kPrefValueCount);

// {kSmall, 3} stands for the first 3 values.
constexpr int8_t kSmall[] = {0, 1, 2, 3, 4}, kScales[] = {-1, 0, 1, 2};
constexpr PrefEnumDef kEnums[] = {
    {u"CharSortOrder", {kSmall, 3}}, {u"MultiSample", kSmall},
    {u"Reflections", {kSmall, 4}},   {u"ShaderQuality", {kSmall, 4}, 3},
    {u"ShadowQuality", {kSmall, 4}}, {u"TerrainQuality", kSmall},
    {u"UiScale", kScales},
};
static_assert(std::size(kEnums) == kPrefEnumCount);

constexpr PrefStringDef kStrings[] = {
    {u"Email", kLocal}, {u"SlotOrder", kAccount, true}, {u"SecurityCharacterName", kLocal, true}};
static_assert(std::size(kStrings) == kPrefStringCount);

constexpr uint8_t kWindowIds[] = {
    49,  50, 55, 44, 3,  58, 0,  77, 78,  7,    // 0
    82,  5,  48, 56, 76, 54, 53, 57, 59,  10,   // 10
    6,   60, 4,  45, 61, 29, 62, 11, 13,  12,   // 20
    8,   63, 9,  1,  14, 15, 28, 18, 19,  20,   // 30
    90,  21, 22, 23, 47, 24, 25, 80, 26,  27,   // 40
    68,  69, 70, 31, 17, 39, 81, 32, 33,  93,   // 50
    89,  34, 42, 35, 46, 36, 91, 51, 65,  66,   // 60
    85,  30, 16, 84, 86, 87, 88, 79, 37,  64,   // 70
    38,  92, 52, 83, 71, 72, 73, 74, 75,  40,   // 80
    67,  43, 94, 95, 96, 97, 98, 99, 100, 101,  // 90
    102,                                        // 100
};
static_assert(std::size(kWindowIds) == kPrefWindowCount);

consteval bool HaveUniqueIds(const auto& table, auto getId) {
    std::array<bool, 256> taken = {};
    for (const auto& row : table)
        if (std::exchange(taken[getId(row)], true)) return false;
    return true;
}
static_assert(HaveUniqueIds(kFlags, [](const PrefFlagDef& flag) { return flag.id; }) &&
              HaveUniqueIds(kValues, [](const PrefValueDef& value) { return value.id; }) &&
              HaveUniqueIds(kWindowIds, [](uint8_t id) { return id; }));

}  // namespace

const PrefFlagDef& PrefFlagGetDef(uint32_t flag) {
    EdCheck(flag < kPrefFlagCount);
    return kFlags[flag];
}

const PrefValueDef& PrefValueGetDef(uint32_t index) {
    EdCheck(index < kPrefValueCount);
    return kValues[index];
}

uint32_t PrefValueCheck(uint32_t index, uint32_t value) {
    const PrefValueDef& def = PrefValueGetDef(index);
    if (def.check) return def.check(value);
    const bool isAllowed = value >= def.least && value <= def.most;
    return isAllowed ? value : def.least;  // even if it is too high
}

uint32_t PrefValueToStored(uint32_t index, uint32_t value) {
    for (const PrefMapping& pair : PrefValueGetDef(index).mapping)
        if (pair.value == value) return pair.stored;
    return value;
}

uint32_t PrefValueFromStored(uint32_t index, uint32_t stored) {
    const PrefValueDef& def = PrefValueGetDef(index);
    if (def.mapping.empty()) return stored;
    for (const PrefMapping& pair : def.mapping)
        if (pair.stored == stored) return pair.value;
    return def.start;
}

const PrefEnumDef& PrefEnumGetDef(uint32_t index) {
    EdCheck(index < kPrefEnumCount);
    return kEnums[index];
}

const PrefStringDef& PrefStringGetDef(uint32_t index) {
    EdCheck(index < kPrefStringCount);
    return kStrings[index];
}

uint8_t PrefWindowGetId(uint32_t window) {
    EdCheck(window < kPrefWindowCount);
    return kWindowIds[window];
}

// The options' window before the game isn't saved: it doesn't belong to the account, and PrefSaveLocal has no windows.
PrefScope PrefWindowGetScope(uint32_t window) { return window == kPrefPregameOptionsWindow ? kLocal : kAccount; }

PrefWindowRecord PrefWindowGetDefault(uint32_t window) {
    constexpr uint32_t kFirstClosed = 50;
    return {.flags = kPrefWindowByForm | (window < kFirstClosed ? kPrefWindowOpen : 0u)};
}
