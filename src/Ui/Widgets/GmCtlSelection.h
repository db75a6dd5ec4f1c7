// The highlight behind a row of a list. It ignores the mouse.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure GmCtlSelectionProc;
constexpr CtlMessage<void(bool)> SelectionSetHovered{64};
constexpr CtlMessage<void(bool)> SelectionSetSelected{65};
