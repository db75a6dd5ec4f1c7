#include "Base/rtl/BitStream.h"

void BitReaderClear(BitReader& reader) { reader = {}; }

void BitReaderInit(BitReader& reader, std::span<const uint8_t> bytes) {
    reader = {.cursor = bytes.data(), .start = bytes.data(), .end = bytes.data() + bytes.size()};
}

uint32_t BitReaderRead(BitReader& reader, uint32_t bits) {
    EdCheck(bits <= 32);
    for (; reader.heldBits < bits; reader.heldBits += 8) {
        if (reader.cursor == reader.end) {
            reader.isError = true;
            reader.heldBits = bits;  // the missing bits are zeros
            break;
        }
        reader.held |= uint64_t(*reader.cursor++) << reader.heldBits;
    }
    uint64_t value = reader.held & ((uint64_t(1) << bits) - 1);
    reader.held >>= bits;
    reader.heldBits -= bits;
    return uint32_t(value);
}

bool BitReaderAtEnd(const BitReader& reader) { return reader.heldBits == 0 && reader.cursor == reader.end; }
size_t BitReaderBytesUsed(const BitReader& reader) { return size_t(reader.cursor - reader.start); }

void BitWriterClear(BitWriter& writer) { writer = {}; }
void BitWriterInit(BitWriter& writer, Array<uint8_t>& target) { writer = {.target = &target}; }

void BitWriterWrite(BitWriter& writer, uint32_t bits, uint32_t value) {
    EdCheck(writer.target && bits <= 32 && uint64_t(value) >> bits == 0);
    writer.pending |= uint64_t(value) << writer.pendingBits;
    writer.pendingBits += bits;
    for (; writer.pendingBits >= 8; writer.pendingBits -= 8, writer.pending >>= 8)
        writer.target->Add(uint8_t(writer.pending));
}

void BitWriterFlush(BitWriter& writer) {
    EdCheck(writer.target);
    if (writer.pendingBits) BitWriterWrite(writer, 8 - writer.pendingBits, 0);
}
