// What is on each week, the same for all players. The numbers stand for what the game's servers offer then.
#pragma once

#include "Base/rtl/Types.h"

uint32_t ConstWeekRotationA(uint32_t minutes);  // TimeGetMinutes
uint32_t ConstWeekRotationB(uint32_t minutes);
