// How a stream's contents are stored: as they are, or packed, with a record behind them that tells their length.
#pragma once

#include <span>

#include "Engine/Archive/ExeFileBuffer.h"

ExeFileRef<ExeFileBuffer> ArchivePackStream(const void* data, uint32_t size);
ExeFileRef<ExeFileBuffer> ArchiveWrapStream(std::span<const uint8_t> packed, uint32_t size);  // packed by someone else
// `hasFailed` is set in the result when the stored bytes make no sense.
ExeFileRef<ExeFileBuffer> ArchiveUnpackStream(ExeFileBuffer& stored);
