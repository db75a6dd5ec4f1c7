#include <gtest/gtest.h>

#include <set>
#include <vector>

#include "Base/rtl/Pool.h"

namespace {

struct Record {
    uint64_t first, second;
};

TEST(Pool, HandsOutTheLatestFreedBlockFirst) {
    Pool<Record> pool;
    std::set<Record*> blocks;
    for (uint64_t i = 0; i < 10'000; ++i) blocks.insert(pool.Alloc(i, ~i));
    ASSERT_EQ(blocks.size(), 10'000u);
    for (Record* block : blocks) EXPECT_EQ(block->first, ~block->second);

    Record* freed[] = {*blocks.begin(), *blocks.rbegin()};
    for (Record* block : freed) pool.Free(block);
    EXPECT_EQ(pool.Alloc(), freed[1]);
    EXPECT_EQ(pool.Alloc(), freed[0]);
}

TEST(Pool, ChunksDoubleUpToTheLimit) {
    Pool<Record> pool;
    // The pool hands out a chunk's blocks from the highest address down. Any other step means that a new chunk has
    // begun.
    std::vector<uint32_t> chunks = {0};
    Record* previous = nullptr;
    for (int i = 0; i < 8176; ++i) {
        Record* block = pool.Alloc();
        if (previous && block != previous - 1) chunks.push_back(0);
        ++chunks.back();
        previous = block;
    }
    EXPECT_EQ(chunks, (std::vector<uint32_t>{16, 32, 64, 128, 256, 512, 1024, 2048, 2048, 2048}));
}

}  // namespace
