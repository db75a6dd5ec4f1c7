// One player, one running game.
#pragma once

enum class OsInstance {
    kOnly,
    kOther,    // another one runs; its window is in front now
    kUnknown,  // another one seems to run, but it has no window
};
OsInstance OsSingleInstance(const char16_t* title);  // this run keeps the place until it ends. May take a minute
