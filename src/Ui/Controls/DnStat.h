// A small light that shows how fast the game server answers, and whether content is being downloaded. Its tooltip has
// the figures.
#pragma once

#include <string>

#include "Engine/Frame/FrTypes.h"

FrameProcedure DnStatProc;                      // its size is 16 x 16
void DnStatSetTrackingEnabled(bool isEnabled);  // the loading screen turns this off, because it counts the bytes itself
std::u16string DnStatGameServerAddress();       // empty: not connected yet
