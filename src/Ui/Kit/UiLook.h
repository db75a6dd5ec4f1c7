// The look of the screens: colours, fonts, and the panel behind the controls. For the controls themselves, see
// Kit/UiKit.h.
#pragma once

#include "Const/ConstFont.h"
#include "Engine/Frame/FrTypes.h"

constexpr GrArgb kUiText = 0xFFE8E4DA;
constexpr GrArgb kUiQuietText = 0xFFA0AAB8;
constexpr GrArgb kUiLink = 0xFFFFEAB8, kUiLinkHover = 0xFFFFF5DF;

void UiRegisterFonts();  // call this once

// A translucent panel over the scene. It can be a frame of its own, or be pushed on top of one.
FrameProcedure UiPanelProc;
