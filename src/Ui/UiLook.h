// The game's own look: its colours, its surfaces, and the controls that wear them.
#pragma once

#include "Engine/Frame/FrTypes.h"

constexpr GrArgb kUiAccent = 0xFFE2B866;

// Letters are drawn up to twice as bright as their colour.
constexpr GrArgb kUiText = 0xFFE8E4DA;
constexpr GrArgb kUiQuietText = 0xFF505963;
constexpr GrArgb kUiWarning = 0xFF8C5442;

// Text styles, as the constant table numbers them.
enum UiFont : uint32_t {
    kUiFontText = 0,
    kUiFontButton = 1,
    kUiFontSmall = 3,
    kUiFontTitle = 9,
    kUiFontBanner = 10,
    kUiFontOnLight = 12,  // as high as that of buttons
};

// A surface with round corners, a thin edge, and a shadow that falls outside of its rectangle.
struct UiPlate {
    GrArgb fill;
    GrArgb edge;
    uint32_t radius;
    uint32_t shadow = 0;
    auto operator<=>(const UiPlate&) const = default;
};
void UiAddPlate(HFrame frame, const FrRect& rect, const UiPlate& plate, uint32_t layer);
constexpr UiPlate kUiPanel = {0xFF1B222D, 0xFF2C3644, 10, 40};

// Behind the screens as long as there is no scene.
void UiAddBackdrop(HFrame frame, const FrRect& rect, uint32_t layer);

// The controls. A button that takes Enter stands out.
UserWord UiCtlBtnProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlEditFieldProc(const FrameMsg& msg, void* data, void* result);

void UiLookShutdown();
