// The 256 random words behind HashComputeBytes. The encoder of the compression makes hashes of its own from these
// words.
#pragma once

#include "Base/rtl/Types.h"

extern const uint32_t g_hashTable[256];
