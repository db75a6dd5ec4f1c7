// How a map is presented to the player's character.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kGmMapEntryClosed = 10;  // it can't be entered by the usual road yet
uint32_t GmMapGetEntryKind(uint32_t map);   // else mostly the type that the table of maps has
