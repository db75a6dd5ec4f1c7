// How a map is presented to the player's character.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kGmMapEntryClosed = 10;  // the character can't enter the map in the usual way yet
uint32_t GmMapGetEntryKind(uint32_t map);   // kGmMapEntryClosed, or a map type: usually the one in the table of maps
