// Reads the kept log messages for the crash report, without allocating.
#pragma once

#include "Base/rtl/Types.h"

// Only this many of the latest messages are kept, as servers, files and other players can cause any number of them.
constexpr uint32_t kLogMostKept = 50'000;

// Calls `visitor` for each kept message, the oldest first. Gives up if the log's lock isn't free within a second: the
// thread that holds it may have been the one that failed.
void LogReadAll(void (*visitor)(int level, const char16_t* text, void* context), void* context);
