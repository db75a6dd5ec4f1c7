// What the screens look like besides their controls, which Kit/UiKit.h has: colours, fonts, and what lies behind.
#pragma once

#include "Engine/Frame/FrTypes.h"

// Letters are drawn up to twice as bright as their colour.
constexpr GrArgb kUiText = 0xFFE8E4DA;
constexpr GrArgb kUiQuietText = 0xFF505963;
constexpr GrArgb kUiWarning = 0xFF8C5442;
constexpr GrArgb kUiLink = 0xFF5C7580, kUiLinkHover = 0xFF707B80;

// Text styles, as the constant table numbers them.
enum UiFont : uint32_t {
    kUiFontText = 0,
    kUiFontButton = 1,
    kUiFontSmall = 3,
    kUiFontLabel = 8,
    kUiFontTitle = 9,
};

// What lies on the scene and lets it shine through. A frame of its own, or to be pushed on top of one.
UserWord UiPanelProc(const FrameMsg& msg, void* data, void* result);

// Behind the screens as long as there is no scene.
void UiAddBackdrop(HFrame frame, const FrRect& rect, uint32_t layer);
