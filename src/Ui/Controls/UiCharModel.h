// Helpers for windows that show a character outside the world: its equipment, its stance, and its light.
#pragma once

#include "Engine/Graphics/GrLight.h"
#include "View/Composite/Cps.h"

enum UiCharModelFlags : uint32_t {
    kUiCharHidesHeadgear = 0x1,
    kUiCharStandsAtOnce = 0x2,  // without a transition into the stance
    kUiCharHidesCostume = 0x4,
    kUiCharHidesCostumeHead = 0x8,
};
// Equips a character with the item for one EquipSlot. `items` and `dyes` have an entry for each slot, but `dyes` may be
// empty. Both hands are always set together. Unknown items count as none.
void UiCharModelSetItem(HComposite composite, HModel model, std::span<const uint32_t> items,
                        std::span<const uint32_t> dyes, uint32_t slot, uint32_t flags);
// Plays the stance for holding this item. 0: with empty hands.
void UiCharModelPlayStance(HModel model, uint32_t item, bool isAtOnce);

// Two lights that all windows with a character share. They exist while any window uses them.
void UiCharModelLightsAcquire();
void UiCharModelLightsRelease();
void UiCharModelSetLightZone(std::span<const HGrModel> models);

// The settings of the two lights, which a window can also use for lights of its own.
struct UiCharLight {
    void ApplyColors(HGrLight light, float brightness = 1) const;  // the direction stays

    GrColorBytes color;
    float intensity;
    GrColorBytes secondaryColor;
    Vec3 direction;    // for a character that faces the viewer along the y axis
    float yaw, pitch;  // the same direction, as angles from the camera's, in radians
};
constexpr UiCharLight kUiCharLights[] = {
    {{134, 164, 209}, 0.347f, {112, 98, 98}, {0.219465f, -0.845841f, 0.484308f}, 0.25386599f, 0.50773197f},
    {{255, 205, 125}, 0.323232f, {0, 0, 0}, {0, -1, 0}, 0, 0},
};
