// The screens' procedures, from the root down, and what they can be asked.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Ui.h"

UserWord UiRootProc(const FrameMsg& msg, void* data, void* result);  // what belongs to no screen alone
UserWord UiGameProc(const FrameMsg& msg, void* data, void* result);  // decides which screen is on view
