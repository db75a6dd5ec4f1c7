#include "Ui/Options/UiQuality.h"

#include <algorithm>
#include <vector>

#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/Map.h"
#include "Settings/Pref.h"
#include "View/Agent/AvApi.h"

using enum GrDevSetting;

// Reading one applies what was set before it, so all are read first.
bool UiDeviceChange(GrDevMode mode, std::initializer_list<UiDeviceSetting> settings) {
    std::vector<UiDeviceSetting> changes;
    for (const UiDeviceSetting& wanted : settings)
        if (GrDeviceGetModeSetting(nullptr, mode, wanted.setting) != wanted.value) changes.push_back(wanted);
    for (const auto& [setting, value] : changes) GrDeviceSetModeSetting(nullptr, mode, setting, value);
    return !changes.empty();
}

void UiDeviceSetForBothModes(GrDevSetting setting, uint32_t value) {
    for (GrDevMode mode : {GrDevMode::kWindowed, GrDevMode::kFullScreen}) UiDeviceChange(mode, {{setting, value}});
}

// A profile may hold more than the options offer: that shows as the nearest.
UiQuality UiQualityGet() {
    auto get = [](GrDevSetting setting) { return GrDeviceGetModeSetting(nullptr, GrDevMode::kWindowed, setting); };
    return {.terrain = uint32_t(std::clamp(MapGetPref(MapPref::kTerrainDetail), 1, 3)),
            .reflections = uint32_t(std::clamp(MapGetPref(MapPref::kReflections), 0, 3)),
            .shaders = std::clamp(get(kShaderLevel), 1u, 3u),
            .filtersAlways = get(kAnisotropy) != 0,
            .shadows = std::min(AvGetShadowQuality(), 3u),
            .skippedMipLevels = std::min(get(kSkippedMipLevels), 2u),
            .postProcesses = PostProcIsInitialized(),
            .hasFineCharacters = PrefGetFlag(kPrefPlayerResolution) != 0};
}

void UiQualitySet(const UiQuality& quality, const UiQuality* before) {
    auto isNew = [&](auto which) { return !before || quality.*which != before->*which; };
    if (isNew(&UiQuality::terrain)) {
        MapSetPref(MapPref::kTerrainDetail, int32_t(quality.terrain));
        PrefSetEnum(kPrefTerrainQuality, int32_t(quality.terrain));
    }
    if (isNew(&UiQuality::reflections)) {
        MapSetPref(MapPref::kReflections, int32_t(quality.reflections));
        PrefSetEnum(kPrefReflections, int32_t(quality.reflections));
    }
    if (isNew(&UiQuality::shaders)) {
        UiDeviceSetForBothModes(kShaderLevel, quality.shaders);
        PrefSetEnum(kPrefShaderQuality, int32_t(quality.shaders));
    }
    if (isNew(&UiQuality::filtersAlways)) {
        UiDeviceSetForBothModes(kAnisotropy, quality.filtersAlways);
        PrefSetValue(kPrefTexFilterMode, quality.filtersAlways);
    }
    if (isNew(&UiQuality::shadows)) {
        AvSetShadowQuality(quality.shadows);
        PrefSetEnum(kPrefShadowQuality, int32_t(quality.shadows));
    }
    if (isNew(&UiQuality::skippedMipLevels)) {
        UiDeviceSetForBothModes(kSkippedMipLevels, quality.skippedMipLevels);
        PrefSetValue(kPrefTextureLod, quality.skippedMipLevels);
    }
    if (isNew(&UiQuality::postProcesses)) {
        if (quality.postProcesses && !PostProcIsInitialized()) PostProcInitialize();
        if (!quality.postProcesses && PostProcIsInitialized()) PostProcShutdown();
        PrefSetFlag(kPrefPostProcess, quality.postProcesses);
    }
    PrefSetFlag(kPrefPlayerResolution, quality.hasFineCharacters);
    MapApplyTerrainPrefs();
}

void UiSetDetail(const UiDetail& detail) {
    MapSetPref(MapPref::kReflections, detail.reflections);
    MapSetPref(MapPref::kTerrainDetail, detail.terrain);
    AvSetShadowQuality(detail.shadows);
    for (GrDevMode mode : {GrDevMode::kFullScreen, GrDevMode::kWindowed})
        GrDeviceSetModeSetting(nullptr, mode, kSkippedMipLevels, detail.skippedMipLevels);
    MapApplyTerrainPrefs();
}

UiQuality UiQualityOfLevel(uint32_t level) {
    constexpr UiQuality kLevels[kUiQualityLevels] = {{1, 0, 1, false, 1, 1, false, false},
                                                     {2, 1, 2, false, 2, 0, false, false},
                                                     {3, 2, 3, false, 2, 0, true, false},
                                                     {3, 3, 3, true, 3, 0, true, true}};
    EdCheck(level < kUiQualityLevels);
    return kLevels[level];
}

uint32_t UiQualityLevelOf(const UiQuality& quality) {
    if (quality.reflections == 3 && quality.shadows == 3) return 3;
    return quality.postProcesses ? 2 : quality.terrain - 1;
}

uint32_t UiGammaOfSlider(int32_t position) { return uint32_t((3 * position + 500) * 65536ll / 1000); }
int32_t UiSliderOfGamma(uint32_t gamma) {
    return std::clamp(int32_t(((gamma ? gamma / 65536.0 : 1) - 0.5) / 3 * 1000), 0, 1000);
}
