// Graphics chips that are too weak for the game. The player is warned of them, and may go on.
#pragma once

#include "Engine/Graphics/GrTypes.h"

bool UiCheckGraphicsChip(HGrDevice device);  // false: the game doesn't start
