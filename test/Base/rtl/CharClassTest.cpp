#include <gtest/gtest.h>

#include <string_view>

#include "Base/rtl/CharClass.h"

namespace {

TEST(CharClass, RecognisesLettersOfAllScripts) {
    using namespace std::literals;
    for (char16_t c : u"AZaz\u00C0\u00D7\u017F\u0391\u4E00\u9FA5\uAC00\uFF3A"sv) EXPECT_TRUE(CharIsLetter(c)) << int(c);
    for (char16_t c : u"@[`{09\u00BF\u0180\u0390\u9FA6\uFF20\uFF3B\uFFFF"sv) EXPECT_FALSE(CharIsLetter(c)) << int(c);
}

TEST(CharClass, FindsTheBlockOfACharacter) {
    EXPECT_EQ(UnicodeBlockIndex(0), 0);
    EXPECT_EQ(UnicodeBlockIndex(0x80), -1);
    EXPECT_EQ(UnicodeBlockIndex(0x3000), 6);
    EXPECT_EQ(UnicodeBlockIndex(0xFFE6), 16);
    EXPECT_EQ(UnicodeBlockIndex(0xFFE7), -1);
}

TEST(CharClass, KnowsWhichCharacterSetsHaveAnIdeograph) {
    EXPECT_EQ(CjkIdeographFlags(0x4E00), 0x55);  // "one", which is in every set
    EXPECT_EQ(CjkIdeographFlags(0x4E02), 0x80);
    EXPECT_EQ(CjkIdeographFlags(0x56FD), kCjkSimplified | kCjkJapaneseCommon);  // "country", simplified
    EXPECT_EQ(CjkIdeographFlags(0x570B) & kCjkTraditional, kCjkTraditional);    // "country", traditional
    EXPECT_EQ(CjkIdeographFlags(0x9FA5), 0x80);
    EXPECT_EQ(CjkIdeographFlags(0x9FA6), 0);
    EXPECT_EQ(CjkIdeographFlags(u'a'), 0);
}

}  // namespace
