#include <gtest/gtest.h>

#include "Base/rtl/BitStream.h"

namespace {

TEST(BitStream, ReadsBackTheFieldsThatWereWritten) {
    struct {
        uint32_t bits, value;
    } fields[] = {{3, 5}, {1, 1}, {0, 0}, {32, 0xFFFFFFFF}, {7, 0x55}, {32, 0x12345678}, {1, 0}, {10, 0x2BC}};
    Array<uint8_t> bytes;
    BitWriter writer;
    BitWriterInit(writer, bytes);
    for (auto [bits, value] : fields) BitWriterWrite(writer, bits, value);
    BitWriterFlush(writer);
    BitWriterFlush(writer);
    EXPECT_EQ(bytes.Count(), 11u);
    EXPECT_EQ(bytes[0], 0xFD);  // the values 5 and 1, and the first four bits of the next value

    BitReader reader;
    BitReaderInit(reader, bytes);
    for (auto [bits, value] : fields) EXPECT_EQ(BitReaderRead(reader, bits), value) << bits;
    EXPECT_EQ(BitReaderBytesUsed(reader), 11u);
    EXPECT_EQ(BitReaderRead(reader, 2), 0u);  // the rest of the last byte
    EXPECT_TRUE(BitReaderAtEnd(reader));
    EXPECT_FALSE(reader.isError);
}

TEST(BitStream, ReadingPastTheEndGivesZerosAndAnError) {
    const uint8_t bytes[] = {0xAB};
    BitReader reader;
    BitReaderInit(reader, bytes);
    EXPECT_EQ(BitReaderRead(reader, 12), 0xABu);
    EXPECT_TRUE(reader.isError);
    EXPECT_TRUE(BitReaderAtEnd(reader));

    BitReaderInit(reader, {});
    EXPECT_EQ(BitReaderRead(reader, 0), 0u);
    EXPECT_FALSE(reader.isError);
}

TEST(BitStream, ValueWiderThanItsFieldIsFatal) {
    Array<uint8_t> bytes;
    BitWriter writer;
    BitWriterInit(writer, bytes);
    EXPECT_EXIT(BitWriterWrite(writer, 3, 8), ::testing::ExitedWithCode(1), "");
}

}  // namespace
