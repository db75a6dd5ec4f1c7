// Dolls for trying things on: a large one, and a row of small ones to choose from.
#pragma once

#include "Ui/Controls/GmDoll.h"

// What a doll shows. If `appearance` is 0, the doll is empty.
struct GmLook {
    AppearanceWord appearance = 0;
    std::array<uint32_t, kEquipSlots> items = {};  // by EquipSlot
    std::vector<GmDollArmour> armour = {};
    bool fadesIn = true;
};
AppearanceWord GmGetOwnAppearance();
GmLook GmGetOwnLook(bool showsCostume, bool showsCostumeHead);
GmLook GmGetOwnTownLook();  // as the player is seen in towns

// A framed doll that the player can turn, based on GmDollProc. Creation parameter: a GmDollPreset.
FrameProcedure GmPreviewProc;
constexpr CtlMessage<void(GmLook)> GmPreviewShow{kGmDollFirstFreeCode};
constexpr GrArgb kGmPreviewGlow = 0xFF808080;

FrameProcedure GmLookPickerProc;       // creation parameter: a GmDollPreset
constexpr uint32_t kGmLookPicked = 8;  // notification; data: the index of the look
constexpr CtlMessage<void(uint32_t)> GmLookPickerSelect{79};
constexpr CtlMessage<void(std::span<const GmLook>)> GmLookPickerSetLooks{80};
