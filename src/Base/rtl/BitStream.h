// Fields of 0 to 32 bits packed into bytes, the least significant bit first.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// Reading past the data gives zeros and sets `isError`, so callers can decode a whole structure and check once.
struct BitReader {
    bool isError = false;
    uint32_t heldBits = 0;
    uint64_t held = 0;  // bits that have been fetched from the bytes; the lowest one comes next
    const uint8_t* cursor = nullptr;
    const uint8_t* start = nullptr;
    const uint8_t* end = nullptr;
};

void BitReaderClear(BitReader& reader);
void BitReaderInit(BitReader& reader, std::span<const uint8_t> bytes);  // doesn't copy the bytes
uint32_t BitReaderRead(BitReader& reader, uint32_t bits);
bool BitReaderAtEnd(const BitReader& reader);  // false if there are bits left, even those that fill up the last byte
size_t BitReaderBytesUsed(const BitReader& reader);  // a byte counts as soon as one of its bits is read

struct BitWriter {
    uint32_t pendingBits = 0;  // fewer than 8 between calls
    uint64_t pending = 0;
    Array<uint8_t>* target = nullptr;
};

void BitWriterClear(BitWriter& writer);
void BitWriterInit(BitWriter& writer, Array<uint8_t>& target);
void BitWriterWrite(BitWriter& writer, uint32_t bits, uint32_t value);
void BitWriterFlush(BitWriter& writer);  // fills up the last byte with zeros, and writes it
