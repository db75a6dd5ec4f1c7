#include <gtest/gtest.h>

#include <vector>

#include "Base/rtl/TagList.h"

namespace {

std::vector<int> Values(const TagList<int>& list) {
    std::vector<int> values;
    for (auto* node = list.First(); node; node = node->next) values.push_back(*node->value);
    for (auto* node = list.Last(); node; node = node->prev) values.push_back(*node->value);  // then backwards
    return values;
}

TEST(TagList, InsertsAfterANodeOrAtTheEnd) {
    int numbers[] = {0, 1, 2, 3};
    TagList<int> list;
    auto* first = list.InsertLast(&numbers[0]);
    auto* last = list.InsertLast(&numbers[1]);
    list.Insert(&numbers[2], first);
    list.Insert(&numbers[3], last);
    EXPECT_EQ(Values(list), (std::vector<int>{0, 2, 1, 3, 3, 1, 2, 0}));

    list.Remove(first);
    EXPECT_EQ(list.InsertLast(&numbers[0]), first);  // uses the removed node again
    EXPECT_EQ(Values(list), (std::vector<int>{2, 1, 3, 0, 0, 3, 1, 2}));
    list.Remove(list.Last());
    list.Remove(last);
    EXPECT_EQ(Values(list), (std::vector<int>{2, 3, 3, 2}));
    EXPECT_EQ(list.Count(), 2u);
}

TEST(TagList, HoldsManyAndStartsAfreshWhenCleared) {
    int number = 7;
    TagList<int> list;
    for (int round = 0; round < 2; ++round) {
        for (int i = 0; i < 10'000; ++i) list.InsertLast(&number);
        EXPECT_EQ(list.Count(), 10'000u);
        EXPECT_EQ(Values(list).size(), 20'000u);
        list.Clear();
        EXPECT_EQ(list.First(), nullptr);
    }
}

}  // namespace
