// The program's own compression, for stored files, downloads and long messages. The receiver must know the unpacked
// size. If the packed size is the same, the data is stored uncompressed.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

// With a reference, such as the previous version of the same file, the result holds little more than the difference.
// Both sides then need the same reference. None of the buffers may overlap.

// Packs `from` into `to`, which must be at least as large. Returns the packed size, which is never above that of
// `from`.
uint32_t CmpCompress(std::span<uint8_t> to, std::span<const uint8_t> from, std::span<const uint8_t> reference = {});

// Unpacks `from` into `to`, which must have the unpacked size. Returns false if the data is found to be corrupt. Not
// all damage is found, so callers keep a checksum.
bool CmpDecompress(std::span<uint8_t> to, std::span<const uint8_t> from, std::span<const uint8_t> reference = {});
