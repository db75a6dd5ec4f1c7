// How well the world is drawn. The player can choose each quality by itself, or a level for all of them.
#pragma once

#include <initializer_list>

#include "Engine/Graphics/GrDevice.h"

struct UiQuality {
    uint32_t terrain;            // 1 to 3 (best)
    uint32_t reflections;        // 0 to 3 (best)
    uint32_t shaders;            // 1 to 3 (best)
    uint32_t filtersAlways;      // 0 or 1
    uint32_t shadows;            // 0 to 3 (best)
    uint32_t skippedMipLevels;   // 0 (best) to 2
    uint32_t postProcesses;      // 0 or 1
    uint32_t hasFineCharacters;  // 0 or 1
    bool operator==(const UiQuality&) const = default;
};
void UiQualityApplyPreferences();
UiQuality UiQualityGetInEffect();
// Applies the settings and stores them as preferences. If `before` is given, only changes those that differ from it.
// The others keep their current values, even if the options don't offer these.
void UiQualitySetAndStore(const UiQuality& quality, const UiQuality* before = nullptr);

// Settings that come with a recording, or that change for a single screenshot. The preferences don't change.
struct UiDetail {
    int32_t reflections, terrain;
    uint32_t shadows, skippedMipLevels;
};
void UiSetDetailWithoutStoring(const UiDetail& detail);

constexpr uint32_t kUiQualityLevels = 4;
UiQuality UiQualityOfLevel(uint32_t level);
uint32_t UiQualityNearestLevel(const UiQuality& quality);

struct UiDeviceSetting {
    GrDevSetting setting;
    uint32_t value;
};
// Changes several settings together, so that the device is reset only once. Returns false if all had these values
// already.
bool UiDeviceChangeForMode(GrDevMode mode, std::initializer_list<UiDeviceSetting> settings);
void UiDeviceSetForBothModes(GrDevSetting setting, uint32_t value);
// Convert between the device's gamma and the position of a slider from 0 to 1000.
uint32_t UiGammaOfSlider(int32_t position);
int32_t UiSliderOfGamma(uint32_t gamma);
