#include "Ui/Options/UiQuality.h"

#include <algorithm>
#include <vector>

#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/Map.h"
#include "Settings/Pref.h"
#include "View/Agent/AvApi.h"

using enum GrDevSetting;

namespace {

// Reads and writes a quality, either where it takes effect or where it is saved.
struct Accessor {
    uint32_t (*get)();
    void (*set)(uint32_t value);
};
template <MapPref Pref>
constexpr Accessor kMap = {[] { return uint32_t(MapGetPref(Pref)); },
                           [](uint32_t value) { MapSetPref(Pref, int32_t(value)); }};
template <GrDevSetting Setting>
constexpr Accessor kDevice = {[] { return GrDeviceGetModeSetting(nullptr, GrDevMode::kWindowed, Setting); },
                              [](uint32_t value) { UiDeviceSetForBothModes(Setting, value); }};
constexpr Accessor kShadows = {AvGetShadowQuality, AvSetShadowQuality};
constexpr Accessor kPostProcess = {[] { return uint32_t(PostProcIsInitialized()); },
                                   [](uint32_t value) {
                                       if (value)
                                           PostProcInitialize();
                                       else
                                           PostProcShutdown();
                                   }};

template <PrefEnum Preference>
constexpr Accessor kEnum = {[] { return uint32_t(PrefGetEnum(Preference)); },
                            [](uint32_t value) { PrefSetEnum(Preference, int32_t(value)); }};
template <PrefValue Preference>
constexpr Accessor kValue = {[] { return PrefGetValue(Preference); },
                             [](uint32_t value) { PrefSetValue(Preference, value); }};
template <PrefFlag Preference>
constexpr Accessor kFlag = {[] { return PrefGetFlag(Preference); },
                            [](uint32_t value) { PrefSetFlag(Preference, value); }};

struct Row {
    uint32_t UiQuality::*quality;
    uint32_t levels[kUiQualityLevels];
    // The range that the options offer. A profile may have a value outside it, which shows as the nearest one.
    uint32_t least, most;
    Accessor game, preference;
};
constexpr Row kRows[] = {
    {&UiQuality::terrain, {1, 2, 3, 3}, 1, 3, kMap<MapPref::kTerrainDetail>, kEnum<kPrefTerrainQuality>},
    {&UiQuality::reflections, {0, 1, 2, 3}, 0, 3, kMap<MapPref::kReflections>, kEnum<kPrefReflections>},
    {&UiQuality::shaders, {1, 2, 3, 3}, 1, 3, kDevice<kShaderLevel>, kEnum<kPrefShaderQuality>},
    {&UiQuality::filtersAlways, {0, 0, 0, 1}, 0, 1, kDevice<kAnisotropy>, kValue<kPrefTexFilterMode>},
    {&UiQuality::shadows, {1, 2, 2, 3}, 0, 3, kShadows, kEnum<kPrefShadowQuality>},
    {&UiQuality::skippedMipLevels, {1, 0, 0, 0}, 0, 2, kDevice<kSkippedMipLevels>, kValue<kPrefTextureLod>},
    {&UiQuality::postProcesses, {0, 0, 1, 1}, 0, 1, kPostProcess, kFlag<kPrefPostProcess>},
    // The game reads this preference whenever it needs it.
    {&UiQuality::hasFineCharacters, {0, 0, 0, 1}, 0, 1, kFlag<kPrefPlayerResolution>, kFlag<kPrefPlayerResolution>},
};
static_assert(std::size(kRows) == sizeof(UiQuality) / sizeof(uint32_t), "each quality has its row");

}  // namespace

// Reads all settings before it changes any, because reading a setting applies all earlier changes.
bool UiDeviceChangeForMode(GrDevMode mode, std::initializer_list<UiDeviceSetting> settings) {
    std::vector<UiDeviceSetting> changes;
    for (const UiDeviceSetting& wanted : settings)
        if (GrDeviceGetModeSetting(nullptr, mode, wanted.setting) != wanted.value) changes.push_back(wanted);
    for (const auto& [setting, value] : changes) GrDeviceSetModeSetting(nullptr, mode, setting, value);
    return !changes.empty();
}

void UiDeviceSetForBothModes(GrDevSetting setting, uint32_t value) {
    for (GrDevMode mode : {GrDevMode::kWindowed, GrDevMode::kFullScreen})
        UiDeviceChangeForMode(mode, {{setting, value}});
}

void UiQualityApplyPreferences() {
    for (const Row& row : kRows) row.game.set(row.preference.get());
}

UiQuality UiQualityGetInEffect() {
    UiQuality quality;
    for (const Row& row : kRows) quality.*row.quality = std::clamp(row.game.get(), row.least, row.most);
    return quality;
}

void UiQualitySetAndStore(const UiQuality& quality, const UiQuality* before) {
    for (const Row& row : kRows) {
        const uint32_t value = quality.*row.quality;
        if (before && value == before->*row.quality) continue;
        row.game.set(value);
        row.preference.set(value);
    }
    MapApplyTerrainPrefs();
}

void UiSetDetailWithoutStoring(const UiDetail& detail) {
    MapSetPref(MapPref::kReflections, detail.reflections);
    MapSetPref(MapPref::kTerrainDetail, detail.terrain);
    AvSetShadowQuality(detail.shadows);
    // UiDeviceSetForBothModes would first read the settings, and so apply earlier changes.
    for (GrDevMode mode : {GrDevMode::kFullScreen, GrDevMode::kWindowed})
        GrDeviceSetModeSetting(nullptr, mode, kSkippedMipLevels, detail.skippedMipLevels);
    MapApplyTerrainPrefs();
}

UiQuality UiQualityOfLevel(uint32_t level) {
    EdCheck(level < kUiQualityLevels);
    UiQuality quality;
    for (const Row& row : kRows) quality.*row.quality = row.levels[level];
    return quality;
}

// Finds the level in kRows by the few qualities that tell the levels apart.
uint32_t UiQualityNearestLevel(const UiQuality& quality) {
    if (quality.reflections == 3 && quality.shadows == 3) return 3;
    return quality.postProcesses ? 2 : quality.terrain - 1;  // the levels 0, 1 and 2 have the terrain 1, 2 and 3
}

// The slider goes from a gamma of 0.5 to 3.5. The device has it in 16.16 fixed point, with 0 for 1.
uint32_t UiGammaOfSlider(int32_t position) { return uint32_t((3 * position + 500) * 65536ll / 1000); }
int32_t UiSliderOfGamma(uint32_t gamma) {
    return std::clamp(int32_t(((gamma ? gamma / 65536.0 : 1) - 0.5) / 3 * 1000), 0, 1000);
}
