// CRC-32, the checksum of the archive, of transfers and of stored records. It finds damage, not forgery.
#pragma once

#include "Base/rtl/Types.h"

// `previous` is 0 for the first piece of data, and then the result for the pieces before.
uint32_t CrcCompute(uint32_t previous, const void* data, size_t size);
