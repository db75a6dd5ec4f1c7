// What the worker pool starts and stops with itself. Each stop waits for its thread.
#pragma once

#include "Base/rtl/Types.h"

void ExeIoFilesStart();
void ExeIoFilesStop();  // runs what is queued first
void W9xSockStop();
void ExeLookupStop();
void ExeTimerShutdown();

// Set on a thread that must not wait for a timer procedure, which may be waiting for that thread itself.
inline thread_local constinit bool t_exeTimerNoWait = false;
