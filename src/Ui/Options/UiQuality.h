// How well the world is drawn: what the player can choose one by one, or all at once by a level.
#pragma once

#include <initializer_list>

#include "Engine/Graphics/GrDevice.h"

struct UiQuality {
    uint32_t terrain;      // 1 to 3
    uint32_t reflections;  // 0 to 3
    uint32_t shaders;      // 1 to 3
    uint32_t filtersAlways;
    uint32_t shadows;           // 0 to 3
    uint32_t skippedMipLevels;  // 0 to 2
    uint32_t postProcesses;
    uint32_t hasFineCharacters;
    bool operator==(const UiQuality&) const = default;
};
void UiQualityStart();  // as the preferences have it
UiQuality UiQualityGet();
// At once, and in the preferences. Given what was shown before, it leaves alone what is still the same: a profile may
// hold more than that.
void UiQualitySet(const UiQuality& quality, const UiQuality* before = nullptr);

// What a recording brings, and a screenshot changes for its one picture: the preferences stay.
struct UiDetail {
    int32_t reflections, terrain;
    uint32_t shadows, skippedMipLevels;
};
void UiSetDetail(const UiDetail& detail);

constexpr uint32_t kUiQualityLevels = 4;
UiQuality UiQualityOfLevel(uint32_t level);
uint32_t UiQualityLevelOf(const UiQuality& quality);

struct UiDeviceSetting {
    GrDevSetting setting;
    uint32_t value;
};
// Sets those that have other values, all at once: the device isn't reset for one without the rest. True: there were
// some.
bool UiDeviceChange(GrDevMode mode, std::initializer_list<UiDeviceSetting> settings);
void UiDeviceSetForBothModes(GrDevSetting setting, uint32_t value);
// The device's gamma, and where a slider from 0 to 1000 stands for it.
uint32_t UiGammaOfSlider(int32_t position);
int32_t UiSliderOfGamma(uint32_t gamma);
