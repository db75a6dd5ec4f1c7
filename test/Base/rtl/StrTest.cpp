#include <gtest/gtest.h>

#include <string>

#include "Base/rtl/Str.h"

namespace {

TEST(Str, HashesTextAsFilesAndPeersExpect) {
    EXPECT_EQ(StrHashW(u"abc"), 0x34EA71C8u);
    EXPECT_EQ(StrHashIW(u"abc"), 0x34EA7428u);
    EXPECT_EQ(StrHashA("\xE9"), 0x0367A4BDu);
    EXPECT_EQ(StrHashW(u"\u00E9"), 0x6F0D9DBDu);
    EXPECT_EQ(StrHashW(u"abc", 2), StrHashW(u"ab"));
}

TEST(Str, FormatsWithTheCLibrarysConversions) {
    struct {
        const char* expected;
        const char* format;
        StrArg arg;
    } cases[] = {
        {"[   42]", "[%5d]", 42},
        {"[42   ]", "[%-5u]", 42u},
        {"[-0042]", "[%05d]", -42},
        {"[ffffffff]", "[%x]", -1},
        {"[0X1F]", "[%#X]", 31},
        {"[-1]", "[%d]", 0xFFFFFFFFu},
        {"[1.50]", "[%.2f]", 1.5},
        {"[ab]", "[%.2s]", "abc"},
        {"[  a]", "[%3S]", u"a"},
        {"[\u20AC]", "[%s]", u"\u20AC"},
        {"[000000000000BEEF]", "[%p]", reinterpret_cast<const void*>(0xBEEF)},
        {"[7]", "[%s]", 7},  // a format that names another kind
        {"[100%]", "[%u%%]", 100},
        {"[]", "[%s%s]", ""},  // or more than there are
    };
    for (const auto& [expected, format, arg] : cases) {
        char text[64];
        size_t length = StrVPrintfA(text, sizeof text, format, {&arg, 1});
        EXPECT_EQ(std::string(text, length), expected) << format;
    }
}

TEST(Str, CutsWhatDoesNotFit) {
    char text[4];
    EXPECT_EQ(StrPrintfA(text, 4, "%s", "four"), 3u);
    EXPECT_STREQ(text, "fou");
    EXPECT_EQ(StrPrintfA(text, 4, "%s", "two"), 3u);
    EXPECT_EQ(StrPrintfA(text, 0, "%s", "none"), 0u);

    char16_t wide[5];
    EXPECT_EQ(OsStrAnsiToWide(wide, "0123456789", 5), 4u);
    EXPECT_EQ(std::u16string(wide), u"0123");
}

}  // namespace
