// The 256 random words behind the hash of bytes. The encoder of the compression format rolls its own hash over them.
#pragma once

#include "Base/rtl/Types.h"

extern const uint32_t g_hashTable[256];
