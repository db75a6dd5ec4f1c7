// Fatal checks, for faults in our own code: if one fails, the program ends with a crash report. Data from outside
// (servers, files, other players) is never checked this way. If it is wrong, it is logged and dropped.
#pragma once

[[noreturn]] void EdAssert(const char* expression, const char* file = __builtin_FILE(), int line = __builtin_LINE());

inline void EdCheck(bool holds, const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
    if (!holds) [[unlikely]]
        EdAssert("", file, line);  // a function doesn't know the expression behind `holds`
}

// Sets the function that EdAssert calls when a check fails. It writes the crash report, and must not return. Without
// it, the failure is written to standard error, and the process ends with code 1.
using EdReporter = void (*)(const char* expression, const char* file, int line);
void EdSetReporter(EdReporter reporter);
