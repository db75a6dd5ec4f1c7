// The kind of a map. For a few maps, it depends on what the player's character has done.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kGmMapTypeClosed = 10;  // a map type: the character can't enter the map in the usual way yet
uint32_t GmMapGetEntryKind(uint32_t map);  // kGmMapTypeClosed, or another type: usually the one in the table of maps
