// The parts that start and stop with the worker pool. Each stop function waits for its thread.
#pragma once

#include "Base/rtl/Types.h"

void ExeIoFilesStart();
void ExeIoFilesStop();  // finishes the queued requests first
void W9xSockStop();
void ExeLookupStop();
void ExeTimerShutdown();

// Set on threads that must not wait for a timer's procedure, because it may be waiting for them.
inline thread_local constinit bool t_exeTimerNoWait = false;
