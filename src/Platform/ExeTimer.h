// Timers that run off the game thread: the thread "ExeTimer" calls their procedures at their due times, one at a time,
// each with its own context current. Each must be destroyed before the program ends.
#pragma once

#include "Base/rtl/Prop.h"

struct ExeTimer;

// Returns the ms to the next run; kExeTimerNever leaves the timer asleep.
using ExeTimerProc = int32_t (*)(UserWord user);
constexpr int32_t kExeTimerNever = -1;

// `timer` is set before the procedure can run.
void ExeTimerCreate(ExeTimer*& timer, ExeTimerProc procedure, int32_t delay, UserWord user, PropContext* context);

enum ExeTimerFlags : uint32_t {
    kExeTimerSoonerOnly = 1,  // ExeTimerSetDelay: never put a run off
    kExeTimerWait = 1,        // ExeTimerDestroy: come back when the procedure is not running
};
void ExeTimerSetDelay(ExeTimer* timer, int32_t delay, uint32_t flags = 0);
void ExeTimerDestroy(ExeTimer* timer, uint32_t flags = 0);
