// Timers that run outside the game's thread. The thread "ExeTimer" calls their procedures when they are due, one at a
// time, each in its own context. All timers must be destroyed before the program ends.
#pragma once

#include "Base/rtl/Prop.h"

struct ExeTimer;

// Returns the ms until the next call. kExeTimerNever: the timer sleeps until ExeTimerSetDelay.
using ExeTimerProc = int32_t (*)(UserWord user);
constexpr int32_t kExeTimerNever = -1;

// `timer` is set before the procedure can run. `delay` is in ms.
void ExeTimerCreate(ExeTimer*& timer, ExeTimerProc procedure, int32_t delay, UserWord user, PropContext* context);

enum ExeTimerFlags : uint32_t {  // one flag for each function, so they can share a bit
    kExeTimerSoonerOnly = 1,     // for ExeTimerSetDelay: never delays a call that is due earlier
    kExeTimerWait = 1,           // for ExeTimerDestroy: waits until the procedure isn't running
};
void ExeTimerSetDelay(ExeTimer* timer, int32_t delay, uint32_t flags = 0);
void ExeTimerDestroy(ExeTimer* timer, uint32_t flags = 0);
