#include <gtest/gtest.h>

#include "Base/rtl/ByteCursor.h"

namespace {

TEST(ByteCursor, TextWithoutTerminatorIsMissing) {
    const uint8_t bytes[] = {9, 'a', 0, 'b', 0, 0, 0, 0, 0, 'c', 0, 0};
    ByteCursor cursor = bytes;
    uint8_t first;
    ASSERT_TRUE(ByteCursorTake(cursor, first));  // the 16-bit texts begin at an odd address
    EXPECT_EQ(StrListNext(cursor), u"ab");
    EXPECT_EQ(StrListNext(cursor), u"");
    EXPECT_EQ(StrListNext(cursor), std::nullopt);
    EXPECT_EQ(cursor.size(), 3u);
    EXPECT_EQ(StrListNextA(cursor), "c");
    EXPECT_EQ(StrListNextA(cursor), "");
    EXPECT_EQ(StrListNextA(cursor), std::nullopt);
    EXPECT_FALSE(ByteCursorTake(cursor, first));
}

}  // namespace
