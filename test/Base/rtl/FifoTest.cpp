#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Base/rtl/Fifo.h"

namespace {

std::vector<int> PopAll(Fifo<int>& fifo) {
    std::vector<int> values;
    while (!fifo.IsEmpty()) values.push_back(fifo.Pop());
    return values;
}

TEST(Fifo, GrowsInTheKnownSteps) {
    Fifo<int> fifo;
    std::vector<uint32_t> capacities;
    for (int i = 0; i < 65; ++i) {
        fifo.Push(i);
        if (capacities.empty() || capacities.back() != fifo.Capacity()) capacities.push_back(fifo.Capacity());
    }
    EXPECT_EQ(capacities, (std::vector<uint32_t>{1, 2, 4, 8, 16, 32, 64, 96}));
}

TEST(Fifo, KeepsItsOrderWhenItGrows) {
    for (int pushedBefore = 0; pushedBefore <= 4; ++pushedBefore) {  // starts at each position of the ring buffer
        Fifo<int> fifo;
        fifo.Resize(4, 0);
        for (int i = 0; i < pushedBefore; ++i) fifo.Push(0);
        while (!fifo.IsEmpty()) fifo.Pop();
        fifo.Push(1);
        fifo.Push(2);
        fifo.Resize(8, 2);
        fifo.Push(3);
        EXPECT_EQ(PopAll(fifo), (std::vector<int>{1, 2, 3})) << pushedBefore;
        fifo.Resize(16, 0);
        fifo.Push(4);
        EXPECT_EQ(PopAll(fifo), (std::vector<int>{4})) << pushedBefore;
    }
}

TEST(Fifo, ResizeDropsFromTheFront) {
    Fifo<std::string> fifo;
    for (const char* text : {"a", "b", "c"}) fifo.Push(text);
    fifo.Resize(0, 2);
    EXPECT_EQ(fifo.Pop(), "b");
    fifo.Resize(0, 2);
    EXPECT_EQ(fifo.Pop(), "c");
    EXPECT_EQ(fifo.Pop(), "");
    EXPECT_EXIT(fifo.Pop(), ::testing::ExitedWithCode(1), "");
}

}  // namespace
