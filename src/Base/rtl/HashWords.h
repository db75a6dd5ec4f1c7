// The 256 random words behind HashComputeBytes. The compressor's searches use them for their own hashes.
#pragma once

#include "Base/rtl/Types.h"

extern const uint32_t g_hashWords[256];
