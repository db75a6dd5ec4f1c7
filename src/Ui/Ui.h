// The game's interface: the game window, and in it the screens from the login to the world.
//
// Each window is a class on top of UiWindow.h. UiLook.h has what they share of their look, UiEvents.h what they tell
// each other, and content file 96337 where their parts stand.
#pragma once

#include "Engine/Text/Text.h"

struct StartupOptionsBlock;

// The start and the end, on the game thread. False: there is nothing to draw with, and the player knows.
bool UiInit(const StartupOptionsBlock& options);
void UiCreateRootFrames();  // the first screen
void UiShutdown();

// What the player sees.
enum class UiState : uint32_t {
    kAccount = 0,
    kLogin = 1,
    kCharacters = 2,
    kPlayMode = 3,
    kCreation = 4,
    kBetween = 5,
    kStore = 6,
    kLoading = 7,
    kGame = 8,
    kLeaving = 9,
    kNothing = 10,
};
UiState UiGetState();

TextId UiRegionTextId(int32_t region);  // its name; kTextNone: there is no such region
