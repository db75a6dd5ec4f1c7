#include <gtest/gtest.h>

#include "Base/rtl/Random.h"

namespace {

TEST(Random, ThreadsGeneratorRepeatsFromItsSeed) {
    for (int round = 0; round < 2; ++round) {
        RandomSeedThread(0, 0);
        for (uint32_t expected : {0x30ED45A2u, 0x8AF31F06u, 0xF0696900u}) EXPECT_EQ(RandomGetU32(), expected);
    }
    for (int i = 0; i < 1000; ++i) {
        int32_t value = RandomRangeInt(-2, 3);
        EXPECT_TRUE(value >= -2 && value < 3);
        EXPECT_LT(RandomGetFloat(), 1);
    }
    EXPECT_EQ(RandomRangeInt(INT32_MAX - 1, INT32_MAX), INT32_MAX - 1);
}

// The objects in the world were placed with this sequence, so it must never change.
TEST(Random, EmbeddedGeneratorKeepsItsSequence) {
    RandomPm generator;
    RandomSeed(generator, 1);
    for (int i = 0; i < 4; ++i) RandomNext(generator);
    EXPECT_EQ(RandomNext(generator), 2078669042u);
    for (int i = 5; i < 9999; ++i) RandomNext(generator);
    EXPECT_EQ(RandomNext(generator), 2146626234u);

    RandomReset(generator);
    EXPECT_EQ(RandomNext(generator), 48271u);
    RandomSeed(generator, 0);
    EXPECT_EQ(generator.state, 123459876u);
    EXPECT_EQ(RandomNextRange(generator, 5, 5), 5u);
    RandomNextRange(generator, 0, UINT32_MAX);  // the size of this range, 2^32, is 0 in 32 bits
}

TEST(Random, FloatStaysBelowOne) {
    RandomPm generator{1, 247665088};  // the next state is the highest one
    EXPECT_LT(RandomNextFloat(generator), 1);
}

}  // namespace
