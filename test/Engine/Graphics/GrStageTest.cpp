#include <gtest/gtest.h>

#include <vector>

#include "Engine/Graphics/GrStage.h"

namespace {

// Returns the number of passes that the layers take. 0: they can't be drawn; 99: the planning never ends.
int PassesOf(const std::vector<uint32_t>& ops, const std::vector<uint32_t>& flags, uint32_t capacity) {
    std::vector<uint32_t> counts(32, capacity);
    std::vector<GrStageRecord> records(capacity);
    bool isLast = false;
    for (uint32_t pass = 0; pass < 32; ++pass) {
        if (!GrStagePlan({uint32_t(ops.size()), ops.data(), flags.data()}, pass, counts.data(), records.data(), isLast))
            return 0;
        EXPECT_EQ(records[counts[pass] - 1].alphaOp, kGrStagePassEnd);
        if (isLast) return int(pass) + 1;
    }
    return 99;
}

TEST(GrStage, EndsForEveryMaterial) {
    EXPECT_EQ(PassesOf({2, 2, 13}, {0x62, 0x19A, 0x62}, 3), 3);
    EXPECT_NE(PassesOf({0, 13, 13, 2, 13}, {0x62, 0x19A, 0x62, 0x62, 0x19A}, 7), 99);
    EXPECT_EQ(PassesOf({2, 13, 13, 13}, {0x62, 0x62, 0x62, 0x19A}, 3), 0);
    EXPECT_EQ(PassesOf({2, 13, 13, 13}, {0x62, 0x62, 0x62, 0x19A}, 7), 2);
    EXPECT_EQ(PassesOf({0}, {0x200000}, 4), 0);  // the flags don't say how to combine the layer
    uint32_t state = 1;
    auto random = [&] {
        state = state * 1664525 + 1013904223;
        return state >> 16;
    };
    constexpr uint32_t kSomeFlags[] = {0, 0x62, 0x19A, 0x9, 0x100000, 0x200022, 0x400000, 0x84};
    for (int i = 0; i < 20000; ++i) {
        std::vector<uint32_t> ops(1 + random() % 16), flags;
        for (uint32_t& op : ops) {
            op = random() % 16;
            flags.push_back(kSomeFlags[random() % 8]);
        }
        ASSERT_NE(PassesOf(ops, flags, 2 + random() % 6), 99) << i;
    }
}

TEST(GrStage, PutsOneLayerBeforeThePassEnd) {
    const uint32_t op = 0, flags = 0;
    uint32_t count = 4;
    GrStageRecord records[4];
    bool isLast;
    ASSERT_TRUE(GrStagePlan({1, &op, &flags}, 0, &count, records, isLast));
    EXPECT_TRUE(isLast);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(records[0].alphaOp, 16u);
    EXPECT_EQ(records[0].texture, 0);
    EXPECT_EQ(records[1].texture, -1);
}

}  // namespace
