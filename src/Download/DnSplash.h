// The update at the start. Whatever the file servers announce must have arrived before the game's first window opens.
#pragma once

#include "Download/DnWindows.h"

// The installed copy of the program fetches a newer program and starts it. If there is no newer program, this copy
// fetches the content that the start needs. Any other copy fetches the program and installs it. Returns false if this
// program has to end now.
bool DnSplashRun(const DnStartOptions& options);
