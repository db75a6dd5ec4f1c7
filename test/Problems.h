// Prints the logged problems on the terminal, for developers. The players' program only keeps them for crash reports.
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
