// A small light that tells how quick the game server answers, and whether content is being fetched. Its tooltip has the
// figures.
#pragma once

#include <string>

#include "Engine/Frame/FrTypes.h"

FrameProcedure DnStatProc;                      // 16 x 16
void DnStatSetTrackingEnabled(bool isEnabled);  // not while the loading screen counts the bytes
std::u16string DnStatServerName();              // the game server's address; empty: there is none yet
