// What the game logs as a problem is kept for crash reports. Programs for developers tell it on the terminal too.
#pragma once

#include <cstdio>

#include "Base/rtl/Log.h"
#include "Host/HostText.h"

inline bool g_hadProblem = false;

inline void TellProblems() {
    LogAddCallback([](int level, const char16_t* text) {
        if (level < kLogProblem) return;
        std::fprintf(stderr, "%s\n", TextToHost(text).c_str());
        g_hadProblem = true;
    });
}
