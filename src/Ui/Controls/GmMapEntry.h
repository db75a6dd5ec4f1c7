// The kind of a map. For a few maps, it depends on what the player's character has done.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kGmMapEntryClosed = 10;  // a map type: the character can't enter the map in the usual way yet
uint32_t GmMapGetEntryKind(uint32_t map);   // kGmMapEntryClosed, or another type: usually the one in the table of maps
