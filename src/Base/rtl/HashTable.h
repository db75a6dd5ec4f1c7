// The 256 random words behind HashComputeBytes. The encoder of the compression makes its own hashes from them.
#pragma once

#include "Base/rtl/Types.h"

extern const uint32_t g_hashTable[256];
