// Messages in a window of their own, for when the game's interface can't show them. Each has a link to one of the
// game's web pages; `page` is its number (OsUrl.h). Both functions return when the player has answered.
#pragma once

#include "Base/rtl/Types.h"

void AlertShow(const char* message, uint32_t page);
bool AlertAsk(const char* message, const char* question, uint32_t page);  // true: yes
