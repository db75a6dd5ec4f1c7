// For the crash report: the kept messages, read without allocating.
#pragma once

#include "Base/rtl/Types.h"

// Only the latest messages are kept: servers, files and other players may cause any number of them.
constexpr uint32_t kLogMostKept = 50'000;

// Gives up when the log's lock isn't free within a second: the thread that holds it may be gone.
void LogReadAll(void (*visitor)(int level, const char16_t* text, void* context), void* context);
