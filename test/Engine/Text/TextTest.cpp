#include <algorithm>
#include <ctime>
#include <optional>

#include "Base/rtl/Prop.h"
#include "Engine/Text/Text.h"
#include "Engine/Text/TextFixup.h"
#include "Engine/Text/TextRecord.h"
#include "test/Engine/Text/TextFiles.h"

namespace {

using Words = std::u16string;

class TextTest : public ::testing::Test {
public:
    TextTest() {
        TextRegister();
        m_context = PropContextCreate(0);
        PropContextSetCurrent(m_context);
        files.emplace();
    }
    ~TextTest() override {
        PropContextDestroy(m_context);
        files.reset();
    }

    std::optional<TextFiles> files;
    std::vector<Words> shown;

    void Ask(CodedString text) {
        TextDecode(
            text, [](UserWord user, const char16_t* t) { Self(user).shown.emplace_back(t); }, UserWord(this));
    }
    static TextTest& Self(UserWord user) { return *reinterpret_cast<TextTest*>(user); }
    Words Decode(CodedString text) {
        shown.clear();
        Ask(text);
        files->Wait([&] { return !shown.empty(); });
        return shown.empty() ? u"(nothing)" : shown[0];
    }

private:
    PropContext* m_context;
};

TEST_F(TextTest, EncodesNumbersTextsAndStringsInStrings) {
    const Words text = {0x076B, 0x010A, 0x8101, 0x1E40, 1, 0x0107, 'a',    '\\',
                        '[',    'b',    '\\',   ']',    1, 0x0101, 0x8125, 0x7C87};
    CodedString whole = TextEncodeFormat(1643, {{10, TextEncodeId(40000)}, {7, u"a[b]"}, {1, 1234567}});
    EXPECT_EQ(whole, text);
    EXPECT_EQ(TextAppendId(whole, 8), (text + Words{2, 0x0108}));
    EXPECT_EQ(TextConcat(whole, TextEncodeId(8)), (text + Words{2, 0x0108}));
    EXPECT_EQ(TextEncodeId(4294967295), (Words{0x8104, 0x8908, 0x08FF}));
    EXPECT_EQ(TextEncodeFormat(100000, {{1, 5}}), (Words{0x8103, 0x0AA0, 0x0101, 0x0105}));
    const char16_t withKey[] = {0x0110, 0x8103, 0x0AA0, 0x0101, 0x0105, 0};
    EXPECT_EQ(TextEncodeCodedFormat(withKey, {{2, 1}}), (Words{0x0110, 0x8103, 0x0AA0, 0x0102, 0x0101}));
}

TEST_F(TextTest, TellsCodedStringsFromOthers) {
    struct {
        Words words;
        bool isCoded;
    } cases[] = {
        {{0x0108}, true},
        {{0x0108, 0x0107, 'x', 1, 3, 'y', 1, 2, 0x0109}, true},
        {{0x0108, 0x010A, 0x0109, 0x0101, 0x0105, 1, 0x0102, 0x0105}, true},
        {{}, false},
        {{'H', 'i'}, false},
        {{0x8108}, false},                  // a number without its end
        {{0x0101, 0x010A}, false},          // a parameter without its value
        {{0x0108, 0x0107, 'x'}, false},     // a text that isn't closed
        {{0x0108, 0x0107, 9, 1}, false},    // a character that no text has
        {{0x0108, 1}, false},               // nothing to close
        {{0x0108, 0x0110, 0x0105}, false},  // an unknown kind of parameter
        {{0x0108, 2, 3, 'x', 1}, false},    // a reference is announced, but missing
    };
    for (const auto& [words, isCoded] : cases)
        EXPECT_EQ(TextIsCodedString(words.c_str()), isCoded) << ::testing::PrintToString(words);

    Words deep;
    for (int i = 0; i < 100000; ++i) deep += {0x0108, 0x010A};
    EXPECT_FALSE(TextIsCodedString((deep + Words(100000, 1)).c_str()));
}

TEST_F(TextTest, PlayersAreReplacedByTheirNames) {
    CodedString line = TextEncodeFormat(9, {{10, TextEncodeFormat(8, {{13, 5}})}, {14, 6}});
    CodedString named =
        TextReplaceParams(line, 13, 15, [](uint32_t player) { return player == 5 ? TextEncodeId(77) : nullptr; });
    EXPECT_EQ(named, (Words{0x0109, 0x010A, 0x0108, 0x010A, 0x014D, 1, 1, 0x0108, 1}));
}

TEST_F(TextTest, ShowsEverythingInACodedString) {
    files->Put(0, {{4, u"%num1%"}, {8, u"%str1%"}, {9, u"%str1% has %num1% %%, %str2%%unknown%."}});
    files->Put(1, {{1500, u"Sir %str1%"}});
    EXPECT_EQ(Decode(TextEncodeFormat(9, {{10, TextEncodeFormat(1500, {{7, u"a[b]\\"}})}, {1, 1000}, {8, u"<3"}})),
              u"Sir a[b]\\ has 1,000 %, <3.");
    // All strings are in memory now, so the text comes at once.
    shown.clear();
    Ask(TextAppendId(TextEncodeFormat(8, {{7, u"one"}, {7, u"two"}}), 1500));
    EXPECT_EQ(shown, (std::vector<Words>{u"oneSir "}));
}

TEST_F(TextTest, BrokenStringsShowAsNothing) {
    files->Put(0, {{5, u"a tab\t"}, {6, u"a bell\a"}, {8, u"%str1%"}, {9, u"%str1%%str1%"}});
    const char16_t unfinished[] = {0x0101, 0x010A, 0}, unbegun[] = {2, 0x0108, 0x0107, 'x', 1, 0};
    EXPECT_EQ(Decode(unfinished), u"");
    EXPECT_EQ(Decode(u""), u"");
    EXPECT_EQ(Decode(TextEncodeId(200000)), u"");
    EXPECT_EQ(Decode(TextEncodeId(5)), u"");
    EXPECT_EQ(Decode(TextEncodeId(6)), u"");
    EXPECT_EQ(Decode(unbegun), u"x");
    EXPECT_EQ(Decode(TextEncodeFormat(8, {{10, unfinished}})), u"");

    CodedString growing = TextEncodeFormat(8, {{7, u"more"}});
    for (int i = 0; i < 30; ++i) growing = TextEncodeFormat(9, {{10, growing}});
    EXPECT_EQ(Decode(growing), u"");
}

TEST_F(TextTest, WaitsForAMissingFile) {
    static std::vector<uint32_t> s_asked;
    s_asked.clear();
    TextCacheSetCallback([](uint32_t fileId) { s_asked.push_back(fileId); });
    Ask(TextEncodeId(1500));
    TextCacheUpdate(300);
    EXPECT_EQ(s_asked, std::vector<uint32_t>{TextFiles::kFirstFile + 1});
    files->Put(1, {{1500, u"short"}}, 1000);  // some strings are missing
    files->Wait([&] { return !shown.empty(); });
    EXPECT_TRUE(shown.empty());
    files->Put(1, {{1500, u"whole"}});
    Ask(TextEncodeId(1501));
    files->Wait([&] { return shown.size() == 2; });
    EXPECT_EQ(std::ranges::count(shown, u"whole"), 1);
}

TEST_F(TextTest, CallbacksMayCancelAndAskAgain) {
    static TextDecodeCallback s_again = [](UserWord user, const char16_t* text) {
        std::vector<Words>& shown = Self(user).shown;
        shown.emplace_back(text);
        if (shown.size() > 1) return;
        TextDecodeCancel(s_again, user);
        TextDecode(TextEncodeId(2), s_again, user);
        TextDecode(TextEncodeId(3), s_again, user);
    };
    TextDecode(TextEncodeId(1), s_again, UserWord(this));
    TextDecode(TextEncodeId(1), s_again, UserWord(this));  // cancelled by the first callback
    files->Put(0, {{1, u"one"}, {2, u"two"}, {3, u"three"}});
    files->Wait([&] { return shown.size() == 3; });
    EXPECT_EQ(shown, (std::vector<Words>{u"one", u"two", u"three"}));
}

TEST_F(TextTest, SecretStringsTakeTheirKey) {
    const uint32_t secure[] = {1u << 8, 0};
    TextSetSecureIds(secure);
    EXPECT_EQ(TextEncodeId(8), (Words{0x0100}));
    EXPECT_EQ(TextEncodeId(0xFFFFFFFF)[0], 0x8104);
}

TEST(TextRecord, UnpacksItsSymbols) {
    const uint8_t packed[] = {0x0B, 0, 0x40, 0, 6, 0, 0x68, 0xC9, 0xB2, 0x2F, 0};
    const uint8_t plain[] = {0x0E, 0, 0, 0, 0x10, 0, 'G', 0, 'o', 0, 'l', 0, 'd', 0};
    EXPECT_EQ(TextRecordDecode(packed, 0), u"HELLO");
    EXPECT_EQ(TextRecordDecode(plain, 0), u"Gold");
    EXPECT_NE(TextRecordDecode(plain, 1), u"Gold");
}

// Strings from outside can contain each other, so a few words are enough for such a text.
TEST(TextFixup, TakesLittleTimeForThousandsOfBrackets) {
    const std::clock_t start = std::clock();
    for (const char16_t* brackets : {u"<", u"[s]"}) {
        std::u16string text, shown;
        while (text.size() < 100'000) text += brackets;
        TextFixupApply(shown, text, 0, 0);
        EXPECT_EQ(shown, text);
    }
    EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);  // counts only this program's work, not the time it waits
}

TEST(TextFixup, FollowsTheGrammarOfEachLanguage) {
    enum { kEnglish, kKorean, kFrench, kGerman, kItalian, kSpanish, kJapanese = 8 };
    struct {
        uint32_t language;
        const char16_t* text;
        const char16_t* shown;
    } cases[] = {
        {kEnglish, u"1[sep]234[sep]567[plur] apple[s]", u"1,234,567 apples"},
        {kEnglish, u"1[sing] apple[s], 2[plur] goose[\"geese\"]", u"1 apple, 2 geese"},
        {kEnglish, u"[nosep]1[sep]234[plur], 5[sep]678[plur]", u"1234, 5,678"},
        {kEnglish, u"[nosep]<a=1[sep]234[plur]>x", u"<a=1234>x"},
        {kEnglish, u"[a] Axe, [a] 8-foot pole, [a] sword, [a] ", u"an Axe, an 8-foot pole, a sword, a(n) "},
        {kEnglish, u"[a] [bare]water, [the] [def]moon", u"water, moon"},
        {kEnglish, u"\\[a\\] \\\\ [(]x[)]", u"[a] \\ [x]"},
        {kEnglish, u"[foo] [s", u"[foo] [s"},
        {kEnglish, u"i <3 u\1[female]\1actor[f\"actress\"]\1", u"i <3 uactress"},
        {kKorean, u"검[이] 나무[이] Sword[이] 3[은]", u"검이 나무가 Sword이(가) 3은"},
        {kKorean, u"서울[으로] 검[으로] 8[으로] 3[으로]", u"서울로 검으로 8로 3으로"},
        {kKorean, u"2[plur] apple[s]", u"2 apples"},
        {kFrench, u"[le] [f]épée, [le] [m]cheval[ux], [le] [m]roi", u"l'épée, le cheval, le roi"},
        {kFrench, u"[le] 2[plur] [m]cheval[ux], [un] [f]reine", u"les 2 chevaux, une reine"},
        {kFrench, u"[le] Œuvre, [un] [def][m]Roi", u"l'Œuvre, le Roi"},
        {kGerman, u"1[sep]234[plur] [m]Apfel[pl\"Äpfel\"]", u"1.234 Äpfel"},
        {kGerman, u"[einen] [m]Apfel, [der] [n]Schwert, [dem] [f]Axt[n]", u"einen Apfel, das Schwert, der Axt"},
        {kGerman, u"[ein] [mp]Leute, [den] [mp]Leute", u"Leute, die Leute"},
        {kItalian, u"[il] [m]gnomo, [il] [f]ascia, [un] [f]ora, [il] [mp]amici",
         u"lo gnomo, l'ascia, un'ora, gli amici"},
        {kItalian, u"2[plur] spada[e], [il] [m]zio", u"2 spade, lo zio"},
        {kSpanish, u"[el] [f]espada, [un] 2[plur] [m]libro[s]", u"la espada, unos 2 libros"},
        {kJapanese, u"1[sep]000[plur]", u"1,000"},
    };
    for (const auto& [language, text, expected] : cases) {
        Words shown;
        TextFixupApply(shown, text, language, 0);
        EXPECT_EQ(shown, expected) << language;
    }
}

}  // namespace
