// The kind of a map. For a few maps, the kind depends on what the player's character has done.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kGmMapEntryClosed = 10;  // the character can't enter the map in the usual way yet
// Returns kGmMapEntryClosed or a map type, which is usually the one in the table of maps.
uint32_t GmMapGetEntryKind(uint32_t map);
