// The stored form of a stream: its contents as they are, or packed and followed by a record with their length.
#pragma once

#include <span>

#include "Engine/Archive/ExeFileBuffer.h"

ExeFileRef<ExeFileBuffer> ArchivePackStream(const void* data, uint32_t size);
// Makes a stream of contents that are packed already. `size` is their size when unpacked.
ExeFileRef<ExeFileBuffer> ArchiveWrapStream(std::span<const uint8_t> packed, uint32_t size);
// If the stored bytes are invalid, the result has `hasFailed` set.
ExeFileRef<ExeFileBuffer> ArchiveUnpackStream(ExeFileBuffer& stored);
