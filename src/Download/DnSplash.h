// The update at the start: whatever the file servers announce must be here before the game's first window opens.
#pragma once

#include "Download/DnWindows.h"

// An installed copy fetches a newer program and starts it, or else the content that the start needs. Any other copy
// fetches the program and installs it. False: this run ends here.
bool DnSplashRun(const DnStartOptions& options);
