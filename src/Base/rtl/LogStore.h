// For the crash report: the kept messages, read without allocating.
#pragma once

// Gives up when the log's lock isn't free within a second: the thread that holds it may be gone.
void LogReadAll(void (*visitor)(int level, const char16_t* text, void* context), void* context);
