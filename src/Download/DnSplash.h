// The update at the start: whatever the file servers announce must be here before the game's first window opens.
#pragma once

#include "Download/DnWindows.h"

// The installed copy fetches a newer program and starts it. If there is none, it fetches the content that the start
// needs. Any other copy fetches the program and installs it. Returns false if the program has to end now.
bool DnSplashRun(const DnStartOptions& options);
