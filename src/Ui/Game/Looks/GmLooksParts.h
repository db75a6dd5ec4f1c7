// Dolls for trying things on: a single large doll, and a row of small dolls to choose from.
#pragma once

#include "Ui/Controls/GmDoll.h"

// What a doll shows. If `appearance` is 0, the doll is empty.
struct GmLook {
    AppearanceWord appearance = 0;
    std::array<uint32_t, 9> items = {};  // the item in each EquipSlot
    std::vector<GmDollArmour> armour = {};
};
AppearanceWord GmGetOwnAppearance();
GmLook GmGetOwnLook(bool showsCostume, bool showsCostumeHead);
GmLook GmGetOwnTownLook();  // how other players see the player's character in towns

// A doll in a frame, based on GmDollProc. The player can turn the doll. Create parameter: a GmDollPreset.
FrameProcedure GmPreviewProc;
constexpr CtlMessage<void(GmLook)> GmPreviewShow{kGmDollFirstFreeCode};  // fades in the new look
constexpr GrArgb kGmPreviewGlow = 0xFF808080;

FrameProcedure GmLookPickerProc;       // create parameter: a GmDollPreset
constexpr uint32_t kGmLookPicked = 8;  // a notification; data: the index of the look that the player has picked
constexpr CtlMessage<void(uint32_t)> GmLookPickerSelect{79};
constexpr CtlMessage<void(std::span<const GmLook>)> GmLookPickerSetLooks{80};
