// A separate thread that reports deadlocks. It writes down what all named threads are doing when the user holds D, L,
// Alt, Shift and Ctrl, or when a named thread keeps the program from ending.
#pragma once

#include "Base/rtl/Types.h"

void ExeWatchdogStart();
// Also called automatically when the process exits. `waitMs` is how long the named threads may take to end.
void ExeWatchdogStop(uint32_t waitMs);
