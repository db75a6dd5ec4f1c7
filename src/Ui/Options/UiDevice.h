// The graphics device with the game window, made by the player's preferences.
#pragma once

#include "Engine/Graphics/GrTypes.h"

HGrDevice UiDeviceCreate(bool isSafeMode);  // null: this computer can't draw
