// A thread beside all others. It writes down what they do when someone holds D, L, Alt, Shift and Ctrl, and again when
// the program wants to end but one of them doesn't.
#pragma once

#include "Base/rtl/Types.h"

void ExeWatchdogStart();
void ExeWatchdogStop(uint32_t waitMs);  // the time that the named threads have to end. Runs when the process exits
