#pragma once

#include "Settings/Pref.h"

// Loads the preferences once per process, whatever tests run in it.
inline void LoadPreferences() {
    static const bool s_isDone = (PrefsInit(), true);
    (void)s_isDone;
}
