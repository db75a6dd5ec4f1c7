// The fatal check: a broken rule of our own ends the program with a crash report.
// What comes from outside (servers, files, other players) is never checked with it: that is logged and dropped.
#pragma once

[[noreturn]] void EdAssert(const char* expression, const char* file = __builtin_FILE(), int line = __builtin_LINE());

inline void EdCheck(bool holds, const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
    if (!holds) [[unlikely]]
        EdAssert("", file, line);
}

// What EdAssert hands the failure to; it must not return. The crash reporter installs itself here; without one
// the failure goes to standard error and the process ends with code 1.
using EdReporter = void (*)(const char* expression, const char* file, int line);
void EdSetReporter(EdReporter reporter);
