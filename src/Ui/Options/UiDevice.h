// The graphics device with the game window, made by the player's preferences.
#pragma once

#include "Engine/Graphics/GrTypes.h"

HGrDevice UiDeviceCreate(bool isSafeMode);  // null: this computer can't draw

// The next start has the same screen, unless the player hasn't seen yet that it works.
void UiDeviceSaveScreen();
void UiDeviceSetOnTrial(bool isOnTrial);
bool UiDeviceIsOnTrial();
void UiDeviceForgetTried();  // the next full screen is as it was before the trial
