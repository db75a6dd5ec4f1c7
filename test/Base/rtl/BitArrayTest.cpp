#include <gtest/gtest.h>

#include "Base/rtl/BitArray.h"

namespace {

TEST(BitArray, IsAsLongAsItsHighestBitNeeds) {
    BitArray bits;
    bits.Set(100);
    EXPECT_EQ(bits.Words().Count(), 4u);
    bits.Reset(5000);
    EXPECT_EQ(bits.Words().Count(), 4u);
    bits.Set(3);
    bits.Reset(100);
    EXPECT_EQ(bits.Words().Count(), 1u);
    EXPECT_TRUE(bits.Get(3));
    EXPECT_FALSE(bits.Get(100));
    bits.AssignBytes("\0\0\0\0\x01\0\0\0\0", 9);
    EXPECT_EQ(bits.Words().Count(), 2u);
}

TEST(BitArray, WritesFieldsAcrossWords) {
    BitArray bits;
    bits.WriteBits(0, 32, 0xFFFFFFFF);
    bits.WriteBits(28, 32, 0x80000001);
    EXPECT_EQ(bits.Words()[0], 0x1FFFFFFFu);
    EXPECT_EQ(bits.Words()[1], 0x08000000u);
    EXPECT_EXIT(bits.WriteBits(0, 2, 4), ::testing::ExitedWithCode(1), "");
}

TEST(BitArray, FindsTheNextBit) {
    BitArray bits, other;
    for (uint32_t bit : {0, 31, 32}) bits.Set(bit);
    other.Set(95);
    bits.Or(other);
    std::vector<uint32_t> found;
    for (uint32_t bit = 0; (bit = bits.FindNext(bit)) != kNoBit; ++bit) found.push_back(bit);
    EXPECT_EQ(found, (std::vector<uint32_t>{0, 31, 32, 95}));
    EXPECT_EQ(bits.FindNext(5000), kNoBit);
    EXPECT_EQ(bits.FindNextClear(31), 33u);
    EXPECT_EQ(bits.FindNextClear(95), kNoBit);
}

}  // namespace
