// For windows that show a character outside of the world: dressing it, its stance, and its light.
#pragma once

#include "Engine/Graphics/GrLight.h"
#include "View/Composite/Cps.h"

enum UiCharModelFlags : uint32_t {
    kUiCharHidesHeadgear = 0x1,
    kUiCharStandsAtOnce = 0x2,  // without a transition into the stance
    kUiCharHidesCostume = 0x4,
    kUiCharHidesCostumeHead = 0x8,
};
// Dresses one EquipSlot from lists of all; there may be no dyes. The two hands are always set together. An item that
// isn't known counts as none.
void UiCharModelSetItem(HComposite composite, HModel model, std::span<const uint32_t> items,
                        std::span<const uint32_t> dyes, uint32_t slot, uint32_t flags);
void UiCharModelPlayStance(HModel model, uint32_t item, bool isAtOnce);  // that goes with holding it; 0: nothing

// Two lights that such windows share, for as long as any has acquired them.
void UiCharModelLightsAcquire();
void UiCharModelLightsRelease();
void UiCharModelSetLightZone(std::span<const HGrModel> models);

// The same two, for a window that has its own.
struct UiCharLight {
    void Apply(HGrLight light, float brighter = 1) const;  // its colours

    GrColorBytes color;
    float intensity;
    GrColorBytes secondColor;
    Vec3 direction;    // on a character that looks along y, seen from its front
    float yaw, pitch;  // the same, against where the camera looks
};
constexpr UiCharLight kUiCharLights[] = {
    {{134, 164, 209}, 0.347f, {112, 98, 98}, {0.219465f, -0.845841f, 0.484308f}, 0.25386599f, 0.50773197f},
    {{255, 205, 125}, 0.323232f, {0, 0, 0}, {0, -1, 0}, 0, 0},
};
