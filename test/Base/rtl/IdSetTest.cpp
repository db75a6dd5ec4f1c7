#include <gtest/gtest.h>

#include <vector>

#include "Base/rtl/IdSet.h"

namespace {

TEST(IdSet, HoldsEachIdOnceAndNeverZero) {
    IdSet set;
    EXPECT_FALSE(set.Contains(1));
    set.Reserve(5);
    EXPECT_EQ(set.SlotCount(), 16u);
    EXPECT_TRUE(set.Insert(15));
    EXPECT_TRUE(set.Insert(31));  // belongs in the last slot, which 15 has taken, so the search wraps around
    EXPECT_FALSE(set.Insert(31));
    EXPECT_FALSE(set.Insert(0));
    EXPECT_FALSE(set.Contains(0));
    EXPECT_TRUE(set.Contains(31));
    EXPECT_FALSE(set.Contains(47));
    EXPECT_EQ(set.Count(), 2u);
}

TEST(IdSet, GrowsWithManyIds) {
    IdSet set;
    std::vector<uint32_t> ids;
    for (uint32_t round = 1; round <= 50; ++round) {
        ids.assign(round, 0);
        for (uint32_t i = 0; i < round; ++i) ids[i] = 1 + i * 64;  // all but the last are in the set already
        set.InsertMany(ids);
        EXPECT_EQ(set.Count(), round);
        EXPECT_LT(3 * set.Count(), 2 * set.SlotCount());
    }
    for (uint32_t id : ids) EXPECT_TRUE(set.Contains(id));
    EXPECT_FALSE(set.Contains(2));
    set.Clear();
    EXPECT_FALSE(set.Contains(1));
}

}  // namespace
