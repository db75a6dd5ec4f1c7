// The program's own compression: stored files, downloads and long messages are packed with it. Whoever unpacks must
// know the unpacked size. Equal sizes mean that the data is stored as it was.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

// With a reference, such as the previous version of the same file, the result holds little more than the difference.
// Both sides then need the same reference. None of the buffers may overlap.

// Packs into `to`, which is as large as `from` or larger. The result is the packed size, never above that of `from`.
uint32_t CmpCompress(std::span<uint8_t> to, std::span<const uint8_t> from, std::span<const uint8_t> reference = {});

// Fills `to`, which has the unpacked size. False: the data is corrupt. True alone doesn't prove that it isn't: callers
// keep a checksum.
bool CmpDecompress(std::span<uint8_t> to, std::span<const uint8_t> from, std::span<const uint8_t> reference = {});
