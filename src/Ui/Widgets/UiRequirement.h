// A rule for what the player types, with a tick while it is kept and a cross while it isn't.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure UiRequirementProc;  // creation parameter: a CodedString, or nothing
constexpr CtlMessage<void(CodedString)> UiRequirementSetText{64};
constexpr CtlMessage<void(bool)> UiRequirementSetMet{65};  // false at first
