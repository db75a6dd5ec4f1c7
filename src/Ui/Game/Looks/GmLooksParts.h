// Dolls for trying things on: a large one, and a row of small ones to choose from.
#pragma once

#include "Ui/Controls/GmDoll.h"

// What a doll shows. With appearance 0 it shows nobody.
struct GmLook {
    AppearanceWord appearance = 0;
    std::array<uint32_t, 9> items = {};  // by EquipSlot
    std::vector<GmDollArmour> armour = {};
};
AppearanceWord GmGetOwnAppearance();
GmLook GmGetOwnLook(bool showsCostume, bool showsCostumeHead);
GmLook GmGetOwnTownLook();

// On GmDollProc, in a frame, and the player can turn it. Create parameter: a GmDollPreset.
FrameProcedure GmPreviewProc;
constexpr CtlMessage<void(GmLook)> GmPreviewShow{kGmDollFirstFreeCode};  // it fades in
constexpr GrArgb kGmPreviewGlow = 0xFF808080;

FrameProcedure GmLookPickerProc;       // create parameter: a GmDollPreset
constexpr uint32_t kGmLookPicked = 8;  // notified; data: the index
constexpr CtlMessage<void(uint32_t)> GmLookPickerSelect{79};
constexpr CtlMessage<void(std::span<const GmLook>)> GmLookPickerSetLooks{80};
