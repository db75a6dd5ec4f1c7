// The game's interface: the game window, and in it the screens from the login to the world.
//
// Each window is a class on top of Kit/UiWindow.h. Kit/UiLook.h has what they share of their look,
// and content file 96337 where their parts stand.
#pragma once

#include "Ui/Kit/UiEvents.h"

struct StartupOptionsBlock;

// The start and the end, on the game thread. False: there is nothing to draw with, and the player knows.
bool UiInit(const StartupOptionsBlock& options);
void UiCreateRootFrames();  // the first screen
void UiShutdown();
