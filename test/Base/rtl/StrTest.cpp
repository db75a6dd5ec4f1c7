#include <gtest/gtest.h>

#include <string>
#include <vector>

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
        {"[200]", "[%d]", uint8_t(200)},
        {"[ffffffff]", "[%x]", int8_t(-1)},
        {"[1.50]", "[%.2f]", 1.5},
        {"[ab]", "[%.2s]", "abc"},
        {"[  a]", "[%3S]", u"a"},
        {"[\u20AC]", "[%s]", u"\u20AC"},
        {"[000000000000BEEF]", "[%p]", reinterpret_cast<const void*>(0xBEEF)},
        {"[7]", "[%s]", 7},  // the argument is no text
        {"[100%]", "[%u%%]", 100},
        {"[]", "[%s%s]", ""},  // too few arguments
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
    StrCopyA(text, "ab", 4);
    StrCatA(text, "cd", 4);
    EXPECT_STREQ(text, "abc");
    StrCopyA(text, "x", 1);
    EXPECT_STREQ(text, "");

    char16_t wide[5];
    EXPECT_EQ(OsStrAnsiToWide(wide, "0123456789", 5), 4u);
    EXPECT_EQ(std::u16string(wide), u"0123");
}

TEST(Str, ReadsNumbersLikeTheCLibrary) {
    struct {
        const char16_t* text;
        int32_t asInt;
        uint32_t asUInt;
        size_t length;
    } cases[] = {
        {u" 42x", 42, 42, 3},
        {u"-0x1F", -31, uint32_t(-31), 5},
        {u"010", 8, 8, 3},
        {u"0xg", 0, 0, 1},
        {u"08", 0, 0, 1},
        {u"+-1", 0, 0, 0},
        {u"4000000000", INT32_MAX, 4000000000, 10},
        {u"-4000000000", INT32_MIN, uint32_t(-4000000000), 11},
        {u"99999999999999999999999999", INT32_MAX, UINT32_MAX, 26},
        {u" ", 0, 0, 0},
    };
    for (const auto& [text, asInt, asUInt, length] : cases) {
        const char16_t* end;
        EXPECT_EQ(StrToIntW(text, &end), asInt) << length;
        EXPECT_EQ(size_t(end - text), length);
        EXPECT_EQ(StrToUIntW(text), asUInt) << length;
    }
    EXPECT_EQ(StrToUIntA("ff", nullptr, 16), 255u);

    const char16_t* end;
    const char16_t* floats = u" -1.5e1,2 nan";
    EXPECT_EQ(StrToFloatW(floats, &end), -15);
    EXPECT_EQ(end - floats, 7);
    EXPECT_EQ(StrToFloatW(floats + 9, &end), 0);
    EXPECT_EQ(end, floats + 9);
}

TEST(Str, ComparesNarrowTextAsSigned) {
    EXPECT_EQ(StrCmpA("a", "\xE9"), 1);
    EXPECT_EQ(StrCmpW(u"a", u"\u00E9"), -1);
    EXPECT_EQ(StrCmpIW(u"Straf-E", u"sTRAF-e"), 0);
    EXPECT_EQ(StrCmpIW(u"\u00C9", u"\u00E9"), -1);
    EXPECT_EQ(StrCmpIW(u"abcd", u"ABCE", 3), 0);
    for (auto [c, lower] :
         {std::pair(u'\u00C9', u'\u00E9'), {u'\u00D7', u'\u00D7'}, {u'\u00DE', u'\u00DE'}, {u'Z', u'z'}})
        EXPECT_EQ(CharToLowerLatin1(c), lower);
    EXPECT_EQ(StrCmpW(u"ab", u"a"), 1);
}

TEST(Str, FindsPartsOfAText) {
    const char16_t* text = u"a Needle, needle";
    EXPECT_EQ(StrFindW(text, u"needle"), text + 10);
    EXPECT_EQ(StrFindIW(text, u"NEEDLE"), text + 2);
    EXPECT_EQ(StrFindW(text, u""), text);
    EXPECT_EQ(StrFindW(u"", u"x"), nullptr);
    EXPECT_EQ(StrFindW(text, u"needles"), nullptr);
    EXPECT_EQ(StrFindCharW(text, u'N', 2), nullptr);
    EXPECT_EQ(StrFindCharW(text, 0), text + 16);
    EXPECT_EQ(StrFindLastCharW(text, u'n'), text + 10);
}

TEST(Str, QuotesHoldATokenTogether) {
    const char16_t* cursor = u"  \"a b\" c\"\"";
    std::vector<std::u16string> tokens;
    for (char16_t token[8]; StrTokenW(cursor, token, 8, u" \"");) tokens.push_back(token);
    EXPECT_EQ(tokens, (std::vector<std::u16string>{u"a b", u"c", u""}));

    cursor = u"longer,x";
    char16_t cut[4];
    EXPECT_TRUE(StrTokenW(cursor, cut, 4, u","));
    EXPECT_EQ(std::u16string(cut), u"lon");
    Array<char16_t> whole;
    EXPECT_TRUE(StrTokenArrayW(cursor, whole, u","));
    EXPECT_EQ(std::u16string(whole.Data()), u"x");
}

// Peers expect CESU-8, which encodes each half of a surrogate pair separately.
TEST(Str, WritesUtf8AsPeersExpectIt) {
    struct {
        const char16_t* text;
        size_t size;
        std::string expected;
    } cases[] = {
        {u"\U0001F600", 16, "\xED\xA0\xBD\xED\xB8\x80"},
        {u"\U0001F600", 6, "\xED\xA0\xBD"},
        {u"\u20AC", 3, ""},
        {u"\u20AC", 4, "\xE2\x82\xAC"},
        {u"a\u00E9", 4, "a\xC3\xA9"},
    };
    for (const auto& [text, size, expected] : cases) {
        char utf8[16] = "unwritten";
        EXPECT_EQ(StrToUtf8(utf8, text, size), expected.size());
        EXPECT_EQ(utf8, expected);
    }
}

TEST(Str, ConvertsBetweenNarrowAndWideText) {
    char16_t wide[16];
    // Whatever isn't UTF-8 counts as Windows-1252.
    OsStrAnsiToWide(wide, "\xE2\x82\xAC \xF0\x9F\x98\x80 \x93\xE9\xC0\x80", 16);
    EXPECT_EQ(std::u16string(wide), u"\u20AC \U0001F600 \u201C\u00E9\u00C0\u20AC");
    char narrow[16];
    EXPECT_EQ(StrToAnsi(narrow, u"\U0001F600\u20AC", 7), 4u);  // cut between characters
    EXPECT_EQ(StrToAnsi(narrow, u"\U0001F600\u20AC", 8), 7u);
    EXPECT_STREQ(narrow, "\xF0\x9F\x98\x80\xE2\x82\xAC");
}

TEST(Str, AppendsToAGrowingText) {
    Array<char16_t> text;
    StrAppendfW(text, u"%s-%u", "a", 1);
    StrAppendfW(text, u"%300s", u"b");
    EXPECT_EQ(text.Count(), 304u);
    EXPECT_EQ(std::u16string(text.Data()), u"a-1" + std::u16string(299, u' ') + u"b");
}

}  // namespace
