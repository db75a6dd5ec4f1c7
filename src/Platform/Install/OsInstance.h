// Makes sure that only one copy of the game runs at a time.
#pragma once

enum class OsInstance {
    kOnly,
    kOther,    // another copy runs, and its window is in front now
    kUnknown,  // another copy seems to be running, but it has no window
};
// Tries to make this process the only copy until it ends. May take a minute while another copy starts or ends.
OsInstance OsSingleInstance(const char16_t* title);
