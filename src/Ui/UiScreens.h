// The screens' procedures, from the root down.
#pragma once

#include "Engine/Frame/FrTypes.h"

UserWord UiRootProc(const FrameMsg& msg, void* data, void* result);  // what belongs to no screen alone
UserWord UiGameProc(const FrameMsg& msg, void* data, void* result);  // decides which screen is on view
