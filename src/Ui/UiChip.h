// Graphics chips that are too weak for the game. The player is warned of them, and may go on.
#pragma once

#include "Engine/Graphics/GrTypes.h"

bool UiChipNeedsWarning(uint32_t vendor, uint32_t chip);  // of some, only the first time that they are seen
bool UiCheckGraphicsChip(HGrDevice device);               // false: the game doesn't start
