// The gallery's plain skins: one quiet surface for everything, and one warm colour for what is selected or has the
// focus.
#pragma once

#include "Engine/Frame/FrTypes.h"

constexpr GrArgb kAccent = 0xFFE2B866;

// The colours of texts. On the screen, letters become up to twice as bright.
constexpr GrArgb kInk = 0xFFE8E4DA, kQuietInk = 0xFF8CA0C2, kFaintInk = 0xFF586678;
enum Font : uint32_t { kFontText, kFontSmall, kFontHeading, kFontTitle };

struct Plate {
    GrArgb fill, edge;
    uint32_t radius;
    GrArgb mark = 0;  // a mark in the plate's middle
    auto operator<=>(const Plate&) const = default;
};
constexpr Plate kCard = {0xFF1A212B, 0xFF252E3A, 10}, kField = {0xFF10151D, 0xFF303A48, 5};
// Returns null if there is nothing to draw.
HGrModel AddPlate(HFrame frame, const FrRect& rect, const Plate& plate, uint32_t layer);

// Each is the skin of the control that it is named after.
FrameProcedure LookBtn;
FrameProcedure LookCandidates;  // CtlImeCand
FrameProcedure LookDropList;
FrameProcedure LookEdit;
FrameProcedure LookItem;  // CtlTextSelectable
FrameProcedure LookList;
FrameProcedure LookPage;
FrameProcedure LookProgress;
FrameProcedure LookScroll;
FrameProcedure LookSlider;
FrameProcedure LookView;

void LookShutdown();
