// Creates the graphics device and the game's window from the player's preferences.
#pragma once

#include "Engine/Graphics/GrTypes.h"

HGrDevice UiDeviceCreate(bool isSafeMode);  // null: this computer can't draw the game

// Saves the window or full screen for the next start. Does nothing during a trial: the player hasn't confirmed yet that
// the new screen works.
void UiDeviceStoreWindowMode();
void UiDeviceBeginTrial();
void UiDeviceEndTrialAndStore();  // stores the settings that are in use now
bool UiDeviceIsOnTrial();
// Goes back to the settings before the trial, if there is one. The trial still has to be ended.
void UiDeviceResetSettingsOnTrial();
