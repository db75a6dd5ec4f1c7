#include <gtest/gtest.h>
#include <stdlib.h>

#include <optional>
#include <set>

#include "Host/HostIme.h"
#include "Platform/OsInput.h"

namespace {

std::optional<OsInputRecord> Translate(const HostInput& input) {
    OsInputRecord record;
    if (!OsInputTranslate(input, record)) return {};
    return record;
}
HostInput Key(HostInputKind kind, int32_t scanCode, uint32_t modifiers = 0) {
    return {.kind = kind, .modifiers = modifiers, .value = scanCode};
}
HostInput Character(char16_t character, uint32_t modifiers = 0) {
    return Key(HostInputKind::kCharacter, character, modifiers);
}

TEST(OsInput, NamesKeysByTheirPlaceOnAUsKeyboard) {
    struct {
        int32_t scanCode;
        uint32_t key;
    } cases[] = {
        {0x01, kKeyEscape},
        {0x0B, '0'},
        {0x0D, kKeyEquals},
        {0x10, 'Q'},
        {0x1C, kKeyEnter},
        {0x11C, kKeyPadEnter},
        {0x1E, 'A'},
        {0x29, kKeyBackQuote},
        {0x2A, kKeyShift},
        {0x36, kKeyShift},
        {0x35, kKeySlash},
        {0x135, kKeyPadSlash},
        {0x2C, 'Z'},
        {0x44, kKeyF1 + 9},
        {0x58, kKeyF1 + 11},
        {0x47, kKeyPad0 + 7},
        {0x147, kKeyHome},
        {0x52, kKeyPad0},
        {0x152, kKeyInsert},
        {0x45, kKeyUnknown},
        {0x145, kKeyNumLock},
        {0x56, kKeyUnknown},
        {0x137, kKeyPrintScreen},
        {0x138, kKeyRightAlt},
    };
    for (const auto& [scanCode, key] : cases)
        EXPECT_EQ(Translate(Key(HostInputKind::kKeyDown, scanCode))->value, int32_t(key)) << std::hex << scanCode;

    std::set<int32_t> keys;
    for (int32_t scanCode = 0; scanCode < 0x200; ++scanCode)
        keys.insert(Translate(Key(HostInputKind::kKeyUp, scanCode))->value);
    // Each of the game's keys has a scan code: those up to F12, the digits and letters, the 16 of the number pad, the 4
    // from kKeyHangul on, and kKeyUnknown.
    EXPECT_EQ(keys.size(), kKeyF1 + 12u + 10 + 26 + 16 + 4 + 1);
}

TEST(OsInput, IgnoresKeysThatAreMeantForTheWindow) {
    constexpr int32_t kEnter = 0x1C;
    constexpr int32_t kF4 = 0x3E;
    for (int32_t scanCode : {kEnter, kF4}) {
        EXPECT_FALSE(Translate(Key(HostInputKind::kKeyDown, scanCode, kHostAlt)));
        EXPECT_TRUE(Translate(Key(HostInputKind::kKeyDown, scanCode, kHostCtrl)));
        EXPECT_TRUE(Translate(Key(HostInputKind::kKeyUp, scanCode, kHostAlt)));
    }
    EXPECT_FALSE(Translate(Character(u'\b')));
    EXPECT_FALSE(Translate(Character(0x7F)));
    EXPECT_FALSE(Translate(Character(u'x', kHostAlt)));
    Translate(Key(HostInputKind::kKeyDown, 0x02, kHostCtrl));
    EXPECT_FALSE(Translate(Character(u'1', kHostCtrl)));
    EXPECT_TRUE(Translate(Character(u' ')));
}

TEST(OsInput, DistinguishesTypedFromComposedText) {
    Translate(Key(HostInputKind::kKeyDown, 0x10));
    EXPECT_EQ(Translate(Character(u'q'))->kind, OsInputKind::kCharacter);
    EXPECT_EQ(Translate(Character(u'q'))->kind, OsInputKind::kCharacter);
    Translate(Key(HostInputKind::kKeyUp, 0x10));
    EXPECT_EQ(Translate(Character(0x6F22))->kind, OsInputKind::kImeCharacter);
}

TEST(OsInput, ReportsALostCaptureOnlyWhileButtonsAreHeld) {
    auto button = [](HostInputKind kind, int32_t value) { return Translate({.kind = kind, .value = value}); };
    button(HostInputKind::kMouseDown, 0);
    button(HostInputKind::kMouseDown, 2);
    button(HostInputKind::kMouseUp, 0);
    EXPECT_TRUE(Translate({.kind = HostInputKind::kCaptureLost}));
    EXPECT_FALSE(Translate({.kind = HostInputKind::kCaptureLost}));
    button(HostInputKind::kMouseDown, 0);
    button(HostInputKind::kMouseUp, 0);
    EXPECT_FALSE(Translate({.kind = HostInputKind::kCaptureLost}));
}

TEST(OsInput, ForgetsButtonsThatAreHeldInAWindowThatCloses) {
    auto* closed = reinterpret_cast<HostWindow*>(1);
    Translate({.kind = HostInputKind::kMouseDown, .window = closed});
    OsInputDetach(closed);
    EXPECT_FALSE(OsInputCursorLock());
    EXPECT_FALSE(Translate({.kind = HostInputKind::kCaptureLost}));
}

TEST(OsInput, ReachesTheGameUnlessTheWindowUsesIt) {
    auto* game = reinterpret_cast<HostWindow*>(1);
    auto* dialog = reinterpret_cast<HostWindow*>(2);
    auto* closed = reinterpret_cast<HostWindow*>(3);
    static std::string s_dialog;
    OsInputAttach(
        game, [](const HostInput& input, UserWord) { return input.value == 1; }, 0);
    OsInputAttach(
        dialog,
        [](const HostInput& input, UserWord owner) {
            s_dialog += std::to_string(owner + input.value);
            return true;
        },
        70);
    for (int32_t value = 0; value < 6; ++value)
        for (HostWindow* window : {game, dialog, closed})
            HostInputPost({.kind = HostInputKind::kMouseMove, .window = window, .value = value});
    OsInputPost({.kind = OsInputKind::kDeviceFailed});

    OsInputRecord record;
    EXPECT_TRUE(OsInputNextRecord(record));
    EXPECT_EQ(record.kind, OsInputKind::kDeviceFailed);
    std::string values;
    while (OsInputNextRecord(record)) values += std::to_string(record.value);
    EXPECT_EQ(values, "02345");
    EXPECT_EQ(s_dialog, "707172737475");
}

class ImeInput : public ::testing::Test {
protected:
    void Start(const char* locale) {
        setenv("LC_ALL", locale, 1);
        ImeEnable();
        OsInputRecord state;
        OsInputNextRecord(state);
        EXPECT_EQ(state.kind, OsInputKind::kImeState);
        m_language = ImeLanguage(state.flags);
    }
    bool Compose(const char16_t* text, int32_t caret = 0, int32_t marked = 0) {
        return Translate({.kind = HostInputKind::kComposition, .text = text, .caret = caret, .markedLength = marked})
            .has_value();
    }
    std::u16string Text() { return ImeGetEnabledEditBox()->text; }

    ImeLanguage m_language;
};

TEST_F(ImeInput, ComposesInsideTheEditBoxsText) {
    Start("ja_JP.UTF-8");
    EXPECT_EQ(m_language, ImeLanguage::kJapanese);
    ImeSetText(u"abc");
    ImeSetSelection(3, 3, 1);
    EXPECT_TRUE(Compose(u"kan", 3));
    EXPECT_TRUE(Compose(u"\u304B\u3093\u3058", 1, 1));
    EXPECT_EQ(Text(), u"a\u304B\u3093\u3058");
    const ImeComposition& composition = *ImeGetEnabledEditBox();
    using Run = std::tuple<uint32_t, uint32_t, ImeStyle>;
    std::vector<Run> runs;
    for (const ImeRun& run : composition.runs) runs.push_back({run.start, run.end, run.style});
    EXPECT_EQ(runs,
              (std::vector<Run>{
                  {1, 2, ImeStyle::kConverted}, {2, 3, ImeStyle::kTargetConverted}, {3, 4, ImeStyle::kConverted}}));

    EXPECT_EQ(Translate(Character(0x6F22))->kind, OsInputKind::kComposition);
    EXPECT_EQ(Translate(Character(0x5B57))->kind, OsInputKind::kComposition);
    EXPECT_EQ(Text(), u"a\u6F22\u5B57");
    EXPECT_FALSE(composition.isComposing);
    EXPECT_EQ(composition.start, 3u);
    EXPECT_FALSE(Compose(u""));  // nothing is left to clear
}

TEST_F(ImeInput, IgnoresTextThatIsSettledAlready) {
    Start("ko_KR.UTF-8");
    Compose(u"\uAE40");
    EXPECT_TRUE(ImeGetEnabledEditBox()->isSingleCharacter);
    ImeCompleteComposition();
    Compose(u"");
    EXPECT_FALSE(Translate(Character(0xAE40)));  // ignored: the input method sends the letter once more
    EXPECT_EQ(Text(), u"\uAE40");
    EXPECT_TRUE(Translate(Character(0xAE40)));
    EXPECT_EQ(Text(), u"\uAE40\uAE40");

    Compose(u"\uAE40");
    ImeCancelComposition();
    EXPECT_EQ(Text(), u"\uAE40\uAE40");
    ImeDisable();
    EXPECT_FALSE(Translate(Character(0xAE40)));  // ignored in the next edit box, too
    EXPECT_TRUE(Translate(Character(0xAE40)));
}

TEST_F(ImeInput, KeepsItsPlacesInsideTheText) {
    Start("zh_TW.UTF-8");
    EXPECT_EQ(m_language, ImeLanguage::kChineseTraditional);
    ImeSetText(u"abcdef");
    ImeSetSelection(6, 9, 4);
    ImeSetText(u"ab");
    Compose(u"x");
    EXPECT_EQ(Text(), u"abx");
    ImeDisable();
    EXPECT_FALSE(Compose(u"x"));
    EXPECT_EQ(Translate(Character(u'x'))->kind, OsInputKind::kImeCharacter);
}

TEST_F(ImeInput, OnlySendsFinishedTextInOtherLanguages) {
    Start("de_DE.UTF-8");
    EXPECT_EQ(m_language, ImeLanguage::kNone);
    EXPECT_FALSE(Compose(u"\u00B4"));  // a dead key, which waits for its letter
    EXPECT_EQ(Translate(Character(0xE9))->kind, OsInputKind::kImeCharacter);
}

TEST_F(ImeInput, FollowsTheMethodInUse) {
    Start("en_US.UTF-8");
    auto use = [&](const char16_t* language, bool isOpen) {
        EXPECT_FALSE(Translate({.kind = HostInputKind::kMethod, .value = isOpen, .text = language}));
        OsInputRecord state;
        EXPECT_TRUE(OsInputNextRecord(state));
        return std::pair(ImeLanguage(state.flags), state.value);
    };
    EXPECT_EQ(use(u"ja", true), std::pair(ImeLanguage::kJapanese, 1));
    EXPECT_TRUE(Compose(u"\u304B", 1));
    EXPECT_EQ(Text(), u"\u304B");
    EXPECT_EQ(use(u"ja", false), std::pair(ImeLanguage::kJapanese, 0));
    EXPECT_EQ(use(u"zh_HK", true), std::pair(ImeLanguage::kChineseTraditional, 1));
    EXPECT_EQ(use(u"en", true), std::pair(ImeLanguage::kNone, 0));
    EXPECT_EQ(use(u"", true).first, ImeLanguage::kJapanese);  // the method names no language, so its last text decides
    ImeDisable();
}

TEST_F(ImeInput, OffersCandidatesByPage) {
    Start("ja_JP.UTF-8");
    HostCandidates all;
    auto show = [&](const HostCandidates* candidates) {
        const auto record = Translate({.kind = HostInputKind::kCandidates, .candidates = candidates});
        return record ? record->kind : OsInputKind::kTimer;
    };
    const struct {
        uint32_t count, selected, pageSize;
        uint32_t start, size, shown;
    } cases[] = {{23, 0, 10, 0, 10, 10}, {23, 22, 10, 20, 10, 3}, {7, 6, 5, 5, 5, 2}, {40, 27, 16, 26, 10, 6}};
    EXPECT_EQ(show(nullptr), OsInputKind::kTimer);
    OsInputKind kind = OsInputKind::kCandidatesOpened;
    for (const auto& c : cases) {
        all = {std::vector<std::u16string>(c.count, u"\u6F22 (a remark)"), c.selected, c.pageSize};
        EXPECT_EQ(show(&all), std::exchange(kind, OsInputKind::kCandidatesChanged));
        const ImeCandidates& page = ImeGetCandidates();
        EXPECT_EQ(std::tuple(page.total, page.selected, page.pageStart, page.pageSize, page.page.size()),
                  std::tuple(c.count, c.selected, c.start, c.size, c.shown));
        EXPECT_EQ(page.page[0], u"\u6F22");
    }
    EXPECT_EQ(show(nullptr), OsInputKind::kCandidatesClosed);
    ImeDisable();
    EXPECT_EQ(show(&all), OsInputKind::kTimer);
}

TEST_F(ImeInput, ErasesWhatItConvertsAgain) {
    Start("ko_KR.UTF-8");
    ImeSetText(u"abcdef");
    ImeSetSelection(4, 4, 4);
    EXPECT_EQ(Translate({.kind = HostInputKind::kErase, .x = -3, .value = 2})->kind, OsInputKind::kComposition);
    EXPECT_EQ(Text(), u"adef");
    OsInputRecord selection;
    ASSERT_TRUE(OsInputNextRecord(selection));
    EXPECT_EQ(selection.kind, OsInputKind::kImeSelection);
    EXPECT_EQ(std::pair(selection.value, selection.flags), std::pair(1, 3u));
    EXPECT_FALSE(Translate({.kind = HostInputKind::kErase, .x = 9, .value = 5}));  // there is no text in this place
    Compose(u"x");
    EXPECT_EQ(Text(), u"axdef");  // still at the caret
    ImeDisable();
}

}  // namespace
