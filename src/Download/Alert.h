// Messages beside the game window, or in place of it: for when the game's own interface can't show them. Each has a
// link to one of the game's web pages, by its number (OsUrl.h). They come back when the player has answered.
#pragma once

#include "Base/rtl/Types.h"

void AlertShow(const char* message, uint32_t page);
bool AlertAsk(const char* message, const char* question, uint32_t page);  // true: yes
