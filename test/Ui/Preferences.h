#pragma once

#include "Settings/Pref.h"

// They are loaded once in a process, whatever tests run in it.
inline void LoadPreferences() {
    static const bool s_isDone = (PrefsInit(), true);
    (void)s_isDone;
}
