// The game's interface: the game window, and in it the screens from the login to the world.
//
// Each window is a class derived from UiWindow (Kit/UiWindow.h). Kit/UiLook.h has the colours and fonts that they
// share, and content file 96337 the positions of their parts.
#pragma once

#include "Ui/Kit/UiEvents.h"

struct StartupOptionsBlock;

// For the game thread. UiInit returns false if there is no graphics device, or if the player is warned of a weak one
// and quits.
bool UiInit(const StartupOptionsBlock& options);
void UiCreateRootFrames();  // opens the first screen
void UiShutdown();
