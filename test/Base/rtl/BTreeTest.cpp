#include <gtest/gtest.h>

#include <map>
#include <random>
#include <vector>

#include "Base/rtl/BTree.h"

namespace {

struct Extent {
    uint32_t offset, size;
};
int ByOffset(const Extent& key, const Extent& item) { return (key.offset > item.offset) - (key.offset < item.offset); }
using Extents = BTree<Extent, ByOffset>;

std::vector<uint32_t> ReadBackwards(Extents& extents) {
    std::vector<uint32_t> offsets;
    Extents::Iter iter;
    for (auto* extent = extents.IterLast(iter); extent; extent = extents.IterPrev(iter))
        offsets.push_back(extent->offset);
    return offsets;
}

TEST(BTree, AgreesWithAMapThroughManyChanges) {
    std::mt19937 random(1);
    for (uint32_t range : {20u, 300u, 5000u}) {
        Extents extents;
        std::map<uint32_t, uint32_t, std::greater<>> expected;
        for (uint32_t step = 0; step < 6 * range; ++step) {
            uint32_t offset = random() % range;
            bool isGrowing = step / range % 2 == 0;
            if (!expected.contains(offset) && (isGrowing || random() % 4 == 0)) {
                extents.Insert({offset, step});
                expected[offset] = step;
            } else if (!expected.empty() && (!isGrowing || random() % 4 == 0)) {
                extents.Remove({offset, 0});
                expected.erase(offset);
            }
        }
        std::vector<uint32_t> offsets;
        for (auto [offset, size] : expected) offsets.push_back(offset);
        EXPECT_EQ(ReadBackwards(extents), offsets);
        for (uint32_t offset = 0; offset < range; ++offset) {
            const Extent* found = extents.Find({offset, 0});
            auto entry = expected.find(offset);
            ASSERT_EQ(found != nullptr, entry != expected.end()) << offset;
            EXPECT_TRUE(!found || found->size == entry->second) << offset;
        }
    }
}

// The archive chooses among the free areas that FindBy visits. So FindBy must always visit the same areas, in the same
// order.
TEST(BTree, SearchShowsTheSameItemsInTheSameOrder) {
    Extents extents;
    for (uint32_t offset = 1; offset <= 17; ++offset) extents.Insert({offset, 0});
    auto shownFor = [&](uint32_t wanted) {
        std::vector<uint32_t> shown;
        EXPECT_EQ(extents.FindBy([&](const Extent& item) {
            shown.push_back(item.offset);
            return item.offset < wanted ? 1 : -1;
        }),
                  nullptr);
        return shown;
    };
    EXPECT_EQ(shownFor(1), (std::vector<uint32_t>{9, 1}));
    EXPECT_EQ(shownFor(6), (std::vector<uint32_t>{9, 1, 8, 7, 6, 5}));
    EXPECT_EQ(shownFor(16), (std::vector<uint32_t>{9, 9, 10, 17, 16, 15}));
}

TEST(BTree, CannotChangeWhileItIsIterated) {
    Extents extents;
    EXPECT_TRUE(ReadBackwards(extents).empty());
    extents.Insert({1, 0});
    Extents::Iter iter;
    extents.IterLast(iter);
    EXPECT_EXIT(extents.Insert({2, 0}), ::testing::ExitedWithCode(1), "");
    EXPECT_EQ(extents.IterPrev(iter), nullptr);
    extents.IterStop(iter);
    extents.Remove({1, 0});
    EXPECT_TRUE(extents.IsEmpty());
}

}  // namespace
