// What the screens look like besides their controls, which Kit/UiKit.h has: colours, fonts, and what lies behind.
#pragma once

#include "Const/ConstFont.h"
#include "Engine/Frame/FrTypes.h"

constexpr GrArgb kUiText = 0xFFE8E4DA;
constexpr GrArgb kUiQuietText = 0xFFA0AAB8;
constexpr GrArgb kUiLink = 0xFFB8EAFF, kUiLinkHover = 0xFFDFF5FF;

void UiRegisterFonts();  // once

// What lies on the scene and lets it shine through. A frame of its own, or to be pushed on top of one.
FrameProcedure UiPanelProc;
