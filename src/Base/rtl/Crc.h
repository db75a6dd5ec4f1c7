// CRC-32, the checksum of the archive, of transfers and of stored records. It finds damage, not forgery.
#pragma once

#include "Base/rtl/Types.h"

uint32_t CrcCompute(uint32_t previous, const void* data, size_t size);  // `previous`: 0 at first, then the last result
