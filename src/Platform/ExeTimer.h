// Timers that run outside the game's thread. When timers are due, the thread "ExeTimer" calls their procedures, one at
// a time, each in its own context. All timers must be destroyed before the program ends.
#pragma once

#include "Base/rtl/Prop.h"

struct ExeTimer;

// The procedure of a timer. It returns the time until its next call, in ms. kExeTimerNever: the timer sleeps until the
// next ExeTimerSetDelay.
using ExeTimerProc = int32_t (*)(UserWord user);
constexpr int32_t kExeTimerNever = -1;

// `timer` is set before the procedure can run. `delay` is in ms.
void ExeTimerCreate(ExeTimer*& timer, ExeTimerProc procedure, int32_t delay, UserWord user, PropContext* context);

enum ExeTimerFlags : uint32_t {
    kExeTimerSoonerOnly = 1,  // for ExeTimerSetDelay: never delays a call that is due earlier
    kExeTimerWait = 1,        // for ExeTimerDestroy: if the procedure is running, waits until it ends
};
void ExeTimerSetDelay(ExeTimer* timer, int32_t delay, uint32_t flags = 0);
void ExeTimerDestroy(ExeTimer* timer, uint32_t flags = 0);
