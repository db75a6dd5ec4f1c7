// Warns players whose graphics chip is too weak for the game. They may play all the same.
#pragma once

#include "Engine/Graphics/GrTypes.h"

bool UiCheckGraphicsChip(HGrDevice device);  // false: the game doesn't start
