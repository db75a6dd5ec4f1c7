#include <gtest/gtest.h>

#include <algorithm>

#include "Client/Chat/CtFilter.h"
#include "Client/Chat/GmName.h"
#include "Const/ConstFilterChat.h"
#include "Const/ConstFont.h"
#include "test/Client/UserFiles.h"

namespace {

TEST(GmName, MarksWhatIsNotAllowed) {
    using enum GmNameKind;
    using enum GmNameScript;
    const struct {
        GmNameKind kind;
        GmNameScript script;
        std::u16string text, marked;
        uint32_t faults;
    } cases[] = {
        {kCharacter, kLatin, u"A B", u"A B", 0},
        {kCharacter, kLatin, u"anna maria", u"#nna #aria", 0x10},
        {kCharacter, kLatin, u"Anna", u"Anna", 0x8},
        {kCharacter, kLatin, u"Anna M4ria", u"Anna M##ia", 0x30},
        {kCharacter, kLatin, u"Al", u"Al", 0xA},
        {kCharacter, kLatin, u"", u"", 0xA},
        {kCharacter, kLatin, u"AnNa  Lys ", u"An#a #Lys#", 0x10},
        {kCharacter, kLatin, u"Abcdefghij Klmnopqrst", u"Abcdefghij Klmnopqr##", 0x1},
        {kGuild, kLatin, u"Abcdefghij Klmnopqrst", u"Abcdefghij Klmnopqrst", 0},
        {kTag, kLatin, u"aBcD", u"aBcD", 0},
        {kTag, kLatin, u"abcde", u"abcd#", 0x1},
        {kTag, kLatin, u"A b", u"A##", 0x50},
        {kCharacter, kKorean, u"한글 7a", u"한글 7a", 0},
        {kCharacter, kKorean, u"Anna", u"Anna", 0x4},
        {kTag, kKorean, u"한7", u"한#", 0x20},
        {kCharacter, kJapanese, u"アナ・マリー", u"アナ・マリー", 0},
        {kCharacter, kJapanese, u"ーアナ・", u"#アナ#", 0x10},
        {kCharacter, kJapanese, u"あいうえおかきくけ", u"あいうえおかきく#", 0x1},
        {kCharacter, kSimplifiedChinese, u"汉字", u"汉字", 0},
        {kCharacter, kTraditionalChinese, u"汉字 あ", u"#字##", 0x50},
        {kTag, kSimplifiedChinese, u"字", u"字", 0x2},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        const GmNameVerdict verdict = GmNameCheck(cases[i].kind, cases[i].script, cases[i].text);
        EXPECT_EQ(verdict.marked, cases[i].marked) << i;
        EXPECT_EQ(verdict.faults, cases[i].faults) << i;
    }
    EXPECT_EQ(GmNameCheck(kCharacter, kJapanese, u"アナa").remaining, 11u);
    EXPECT_EQ(GmNameCheck(kGuild, kLatin, u"Anna Lys", 8).faults, 0x1u);
}

TEST(GmName, CollapsesSpace) {
    std::u16string name = u"  aNNA \t maria ", letter = u" a ";
    EXPECT_TRUE(GmNameCollapseSpace(name));
    EXPECT_EQ(name, u"Anna Maria");
    EXPECT_FALSE(GmNameCollapseSpace(letter));
}

TEST(GmChatText, EachRegionHasItsLetters) {
    const struct {
        uint32_t region;
        bool allowsAll;
        std::u16string text, marked;
        uint32_t faults;
    } cases[] = {
        {0, false, u"Ça 한", u"Ça #", 8}, {9, false, u"字", u"#", 8},        {1, false, u"Ç 한", u"Ç 한", 0},
        {3, false, u"汉字", u"#字", 8},   {0, true, u"한字\n", u"한字#", 2}, {0, false, u"12345678", u"1234567", 1},
    };
    for (const auto& [region, allowsAll, text, marked, faults] : cases) {
        EXPECT_EQ(GmChatTextCheck(text, 8, region, allowsAll).marked, marked);
        EXPECT_EQ(GmChatTextCheck(text, 8, region, allowsAll).faults, faults);
    }
}

TEST(GmChatText, EveryCharacterAcceptedInTheWestHasAGlyph) {
    for (uint32_t code = u' ' + 1; code < 0x10000; ++code) {
        const char16_t c = char16_t(code);
        if (GmChatTextCheck({&c, 1}, 8, 0, false).faults) continue;
        EXPECT_TRUE(std::ranges::any_of(
            ConstFontGetRanges(), [=](const ConstFontRange& range) { return code >= range.first && code < range.end; }))
            << std::hex << code;
    }
}

TEST(ChatFilter, MasksEachWordByItsOwnRule) {
    using enum ChatWordMatch;
    constexpr ChatWord kWords[] = {{u"drat", {kUnbroken}},  {u"blast", {kAlways}},     {u"darn", {kWordStart}},
                                   {u"heck", {kWholeWord}}, {u"dratted", {kUnbroken}}, {u"ばか", {kUnbroken}},
                                   {u"あほ", {kUnbroken}}};
    const ChatWordFilter filter(kWords);
    for (auto [text, filtered] :
         std::initializer_list<std::pair<std::u16string, std::u16string>>{{u"Darn it, darned", u"---- it, ----ed"},
                                                                          {u"undarned d.a.r.n", u"undarned d.a.r.n"},
                                                                          {u"heck heckle HECK!", u"---- heckle ----!"},
                                                                          {u"b l.a-s t off", u"- ----- - off"},
                                                                          {u"xdratx dr at", u"x----x dr at"},
                                                                          {u"dratted dratte", u"------- ----te"},
                                                                          {u"ＤＲＡＴ バカ ｱﾎ", u"---- -- --"}}) {
        const std::u16string before = text;
        for (uint32_t level : {0, 2, 4}) filter.Apply(text, level);
        EXPECT_EQ(text, before);
        filter.Apply(text, 1);
        EXPECT_EQ(text, filtered);
    }
    std::u16string text = u"Damn!";
    CtFilterText(text, 2);
    EXPECT_EQ(text, u"----!");
}

TEST(ChatFilter, ListsCensorWordsOrSuppressTheWholeLine) {
    UserFiles files;
    files.Write("ChatFilter.ini", "[ChatFilter]\n=Suppress\ndarn=censor\n-=Censor\nheck=\nfine=Allow\ngold=Suppress\n");
    CtFilterLists lists;
    ASSERT_TRUE(CtFilterLoadLists(lists, files.Path("ChatFilter.ini").u16string().c_str()));
    for (auto [text, filtered] : std::initializer_list<std::pair<std::u16string, std::u16string>>{
             {u"darn DARN, heck, fine", u"---- ----, ----, fine"}, {u"Cheap GOLD", u""}}) {
        CtFilterCensorOrSuppress(lists, text);
        EXPECT_EQ(text, filtered);
    }
}

}  // namespace
