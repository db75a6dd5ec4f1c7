#include <gtest/gtest.h>

#include <cstring>

#include "Base/rtl/Space.h"

namespace {

TEST(Space, LendsTheLargestKeptBuffer) {
    void* small = SpaceAlloc(4096);
    void* large = SpaceAlloc(32768);
    std::memset(large, 0xAB, 32768);
    SpaceFree(large);
    SpaceFree(small);

    auto* bytes = static_cast<uint8_t*>(SpaceAlloc(100, SpaceFill::kZero));
    EXPECT_EQ(bytes, large);
    EXPECT_EQ(bytes[99], 0);
    EXPECT_EQ(bytes[100], 0xAB);

    void* grown = SpaceAlloc(8192, SpaceFill::kZero);  // enlarges the small buffer
    SpaceFree(grown);
    EXPECT_EQ(SpaceAlloc(1), grown);

    SpaceFree(grown);
    void* huge = SpaceAlloc(100'000, SpaceFill::kZero);
    EXPECT_NE(huge, grown);
    SpaceFree(huge);
    EXPECT_EQ(SpaceAlloc(1), grown);
    SpaceFree(grown);
    SpaceFree(bytes);
    EXPECT_EXIT(SpaceFree(bytes), ::testing::ExitedWithCode(1), "");
}

}  // namespace
