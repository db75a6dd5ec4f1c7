#include <gtest/gtest.h>

#include "Base/rtl/IdMgr.h"

namespace {

TEST(IdMgr, HandsOutTheLatestFreedIdFirst) {
    IdMgr<int> ids;
    int objects[6];
    uint32_t expected = 1;
    for (int& object : objects) EXPECT_EQ(ids.Add(&object), expected++);
    ids.Free(3);
    ids.Free(5);
    EXPECT_EQ(ids.Add(objects), 5u);
    EXPECT_EQ(ids.Add(objects), 3u);
    EXPECT_EQ(ids.Get(4), &objects[3]);
}

TEST(IdMgr, OnlyTheNullIdGivesNull) {
    IdMgr<int> ids;
    int object;
    uint32_t id = ids.Add(&object);
    ids.Free(id);
    EXPECT_EQ(ids.Get(0), nullptr);
    EXPECT_EXIT(ids.Get(id), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(ids.Get(id + 1), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(ids.Free(id), ::testing::ExitedWithCode(1), "");
}

}  // namespace
