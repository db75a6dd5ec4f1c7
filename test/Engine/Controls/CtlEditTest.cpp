#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlEditText.h"
#include "Host/HostWindow.h"
#include "Platform/OsClipboard.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

constexpr uint32_t kName = 0x24B800;  // the style for names: words of letters and digits, each with one capital

class CtlEdits : public ControlTest {
protected:
    HFrame MakeBox(uint32_t style, const char16_t* text = u"") {
        HFrame box = Make(CtlEditProc, style);
        CtlEditSetText(box, text);
        Step();
        return box;
    }
    // Returns the text that is left in the box after something was typed.
    std::u16string Keep(HFrame box, const char16_t* typed) {
        FrameSetFocus(box);
        Type(typed);
        return CtlEditGetText(box);
    }
    float WidthOf(HFrame box, std::u16string_view text) {
        return FrameMeasureText(box, {.text = text, .rect = {0, 0, 1000, 100}, .flags = kFrTextOneLine}).x;
    }
};

TEST_F(CtlEdits, TakeWhatTheirStyleAllows) {
    const struct {
        uint32_t style, maxCount;
        const char16_t *typed, *kept;
    } cases[] = {
        {0, 5,
         u"a b\x07"
         u"c",
         u"a b "},
        {kCtlEditDigits, 100, u"a1b2", u"12"},
        {kCtlEditDigits, 5, u"a1b2,345", u"1234"},
        {kCtlEditLetters | kCtlEditDigits | kCtlEditSingleBlanks, 100, u"  a  b ", u"a b"},
        {kCtlEditLowers, 100, u"HeLLo \u00C4", u"hello \u00C4"},
        {kCtlEditUppers, 100, u"HeLLo", u"HELLO"},
        {kCtlEditCapitalizes, 100, u"hELLO wORLD", u"Hello World"},
        {kCtlEditRefusesBlanks, 100, u"a b", u"ab"},
        {kName, 20, u"  jEAN  luc-2ND o'bRIEN the third", u"Jean Luc2nd Obrien"},
    };
    for (const auto& c : cases) {
        HFrame box = MakeBox(c.style);
        CtlEditSetMaxCount(box, c.maxCount);
        EXPECT_EQ(Keep(box, c.typed), c.kept);
        CtlEditSetText(box, c.typed);
        EXPECT_EQ(CtlEditGetText(box), c.kept);
        EXPECT_EQ(CtlEditGetTextLength(box), std::u16string(c.kept).size());
        FrameDestroy(box);
    }
    HFrame box = MakeBox(kName, u"Ab Cd");
    FrameSetFocus(box);
    CtlEditSetSelection(box, {2, 2});
    EXPECT_EQ(Keep(box, u" "), u"Ab Cd");
    CtlEditSetSelection(box, {3, 3});
    EXPECT_EQ(Keep(box, u"x"), u"Ab Xcd");
}

TEST_F(CtlEdits, MoveAndEraseByKey) {
    struct Press {
        uint32_t key, modifiers;
    };
    const struct {
        std::vector<Press> keys;  // pressed in "foo bar baz", with the caret after "bar"
        const char16_t* text;     // the text after these keys and a "|"
    } cases[] = {
        {{}, u"foo bar| baz"},
        {{{kKeyLeft, 0}, {kKeyLeft, 0}, {kKeyRight, 0}}, u"foo ba|r baz"},
        {{{kKeyLeft, kEvtCtrl}}, u"foo |bar baz"},
        {{{kKeyRight, kEvtCtrl}}, u"foo bar |baz"},
        {{{kKeyLeft, kEvtCtrl | kEvtShift}}, u"foo | baz"},
        {{{kKeyLeft, kEvtCtrl | kEvtShift}, {kKeyRight, 0}}, u"foo bar| baz"},
        {{{kKeyLeft, kEvtCtrl | kEvtShift}, {kKeyLeft, 0}}, u"foo |bar baz"},
        {{{kKeyHome, kEvtShift}}, u"| baz"},
        {{{kKeyEnd, 0}}, u"foo bar baz|"},
        {{{kKeyBackspace, 0}, {kKeyDelete, 0}}, u"foo ba|baz"},
        {{{kKeyHome, 0}, {kKeyBackspace, 0}, {kKeyLeft, 0}}, u"|foo bar baz"},
        {{{kKeyEnd, 0}, {kKeyDelete, 0}, {kKeyRight, 0}}, u"foo bar baz|"},
        {{{'A', kEvtCtrl}}, u"|"},
        {{{'A', kEvtCtrl}, {kKeyDelete, 0}}, u"|"},
        {{{'A', kEvtCtrl | kEvtAlt}}, u"foo bar| baz"},
    };
    for (const auto& c : cases) {
        HFrame box = MakeBox(0, u"foo bar baz");
        FrameSetFocus(box);
        CtlEditSetSelection(box, {7, 7});
        for (const Press& press : c.keys) Key(press.key, press.modifiers);
        EXPECT_EQ(Keep(box, u"|"), c.text);
        FrameDestroy(box);
    }
}

// An emoji takes two units of UTF-16, which have to stay together.
TEST_F(CtlEdits, NeverKeepHalfAnEmoji) {
    HFrame box = MakeBox(0, u"a\U0001F600b\U0001F600");
    FrameSetFocus(box);
    CtlEditSetSelection(box, {2, 2});
    EXPECT_EQ(Keep(box, u"|"), u"a|\U0001F600b\U0001F600");
    for (const uint32_t key : {kKeyRight, kKeyBackspace, kKeyEnd, kKeyLeft, kKeyDelete}) Key(key);
    EXPECT_EQ(CtlEditGetText(box), std::u16string(u"a|b"));

    EXPECT_EQ(Keep(box, u"\U0001F600"), u"a|b\U0001F600");

    CtlEditSetMaxCount(box, 5);  // room for only half of the last emoji
    EXPECT_EQ(CtlEditGetText(box), std::u16string(u"a|b"));
    EXPECT_EQ(Keep(box, u"\U0001F600"), u"a|b");
}

TEST_F(CtlEdits, SelectWithTheMouse) {
    HFrame box = MakeBox(0, u"foo bar");
    const float ar = WidthOf(box, u"foo b");
    Press(box, {ar, 10});  // the box takes the focus, too
    MoveTo(box, {ar + 1, 10});
    MoveTo(box, {150, 10});
    Release(box, {150, 10});
    EXPECT_EQ(Keep(box, u"|"), u"foo b|");

    CtlEditSetText(box, u"foo bar");
    FrameSetFocus(0);
    DoubleClick(box, {1, 10});
    EXPECT_EQ(Keep(box, u"|"), u"|bar");

    CtlEditSetText(box, u"foo bar");
    FrameSetFocus(0);
    Click(box, {ar, 10});  // a click that gives the focus selects the whole text
    EXPECT_EQ(Keep(box, u"|"), u"|");
}

TEST_F(CtlEdits, CopyAndPasteOnlyWhatIsAllowed) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    HostWindow* screen = HostWindowCreate("Test", {0, 0, 10, 10}, kHostWindowHidden);
    const struct {
        uint32_t fromStyle, toStyle;
        const char16_t *copied, *pasted;
    } cases[] = {{0, 0, u"a\u00E4 1", u"a\u00E4 1"},         {0, 0, u"seven letters", u"seven l"},
                 {0, 0, u"emojis\U0001F600", u"emojis"},     {0, kCtlEditDigits, u"1,234,567", u"12345"},
                 {kCtlEditIsPassword, 0, u"secret", u"old"}, {0, kCtlEditRefusesPaste, u"new", u""}};
    for (const auto& c : cases) {
        OsClipboardSetText(u"old");
        HFrame from = MakeBox(c.fromStyle, c.copied);
        FrameSetFocus(from);
        Key('X', kEvtCtrl);
        EXPECT_EQ(CtlEditGetText(from), c.fromStyle ? c.copied : u"");
        HFrame to = MakeBox(c.toStyle);
        CtlEditSetMaxCount(to, 8);
        FrameSetFocus(to);
        Key('V', kEvtCtrl);
        EXPECT_EQ(CtlEditGetText(to), c.pasted);
        FrameDestroy(from);
        FrameDestroy(to);
    }
    const HFrame fixed = MakeBox(0, u"fixed");
    CtlEditSetReadOnly(fixed, true);
    FrameSetFocus(fixed);
    for (const uint32_t key : {'A', 'X'}) Key(key, kEvtCtrl);
    EXPECT_EQ(CtlEditGetText(fixed), u"fixed");

    const HFrame typed = MakeBox(0, u"typed");
    FrameSetFocus(typed);  // selects the text
    OsClipboardSetText(u"");
    Key('V', kEvtCtrl);
    EXPECT_EQ(CtlEditGetText(typed), u"typed");
    HostWindowClose(screen);
}

TEST_F(CtlEdits, ShowTheirHintWhileTheyAreEmpty) {
    ExpectTexts();
    HFrame box = MakeBox(0);
    CtlEditSetHint(box, TextEncodeId(1500));
    DeliverText(box, 0, u"Your name");
    EXPECT_EQ(FrameMeasure(box, {500, 100}).x, WidthOf(box, u"Your name") + 8);
    Click(box, {60, 10});
    EXPECT_EQ(Keep(box, u"M"), u"M");
    EXPECT_EQ(FrameMeasure(box, {500, 100}).x, WidthOf(box, u"M") + 8);
}

TEST_F(CtlEdits, NotifyTheirParent) {
    HFrame box = MakeBox(0);
    TakeNotices();
    FrameSetFocus(box);
    Type(u"a");
    Key(kKeyEnter);
    Key(kKeyEscape);
    FrameSetFocus(0);
    EXPECT_EQ(TakeNotices(), "7:7 7:6 7:9 7:10 7:8");
    CtlEditSetReadOnly(box, true);
    EXPECT_EQ(Keep(box, u"b"), u"a");
    EXPECT_EQ(TakeNotices(), "7:7");
}

TEST_F(CtlEdits, KeepTheCaretInSight) {
    static FrRect s_caret;
    HFrame box = MakeBox(0, std::u16string(200, u'm').c_str());
    FrameHandlerPush(
        box,
        [](const FrameMsg& msg, void* data, void* result) {
            if (msg.frame && msg.code == kFrDrawElement && FrameData<FrDrawElement>(data).kind == kCtlEditCaret)
                s_caret = FrameData<FrDrawElement>(data).rect;
            return FrameDefaultProc(msg, data, result);
        },
        0);
    FrameSetFocus(box);
    for (uint32_t caret : {200u, 100u, 0u, 150u, 1u, 200u}) {
        s_caret = {-1, 0, -1, 0};
        CtlEditSetSelection(box, {caret, caret});
        Step();
        EXPECT_GE(s_caret.x0, 0) << caret;
        EXPECT_LE(s_caret.x1, 192) << caret;
        EXPECT_EQ(s_caret.Width(), 2) << caret;
    }
}

TEST_F(CtlEdits, LeaveNothingBehindWhenDestroyedWithTheFocus) {
    HFrame box = MakeBox(kCtlEditComposes, u"old");
    FrameSetFocus(box);
    FrameDestroy(box);
    EXPECT_EQ(Keep(MakeBox(0), u"new"), u"new");
}

TEST(CtlEditText, KeepsNothingOfAPassword) {
    CtlEditText text(kCtlEditIsPassword);
    text.SetMaxLength(40);
    text.Set(u"abcdefgh");
    const char16_t* letters = text.Get().data();
    for (char16_t letter : {u'i', u'j', u'k'}) text.Type(letter);
    text.Erase(10, 11);
    text.Set(u"");
    EXPECT_EQ(std::u16string(letters, 11), std::u16string(11, 0));
}

// The blank after the first word would be refused at the beginning of the text.
TEST(CtlEditText, KeepsTheBlankBesideAReplacedWord) {
    CtlEditText text(kName);
    text.Set(u"Anna Smith");
    text.Select(4, 0);
    for (char16_t letter : {u'b', u'o'}) text.Type(letter);
    EXPECT_EQ(text.Get(), u"Bo Smith");
    text.Select(2, 0);
    text.Paste(u"clara");
    EXPECT_EQ(text.Get(), u"Clara Smith");
}

TEST_F(CtlEdits, CountCompositionsOnceTheyAreFinished) {
    HFrame box = MakeBox(kCtlEditComposes);
    CtlEditSetMaxCount(box, 5);
    FrameSetFocus(box);
    Event(EvtType::kImeState, EvtImeState{0, 1, uint32_t(ImeLanguage::kJapanese)});
    auto compose = [&](std::u16string text, uint32_t start, uint32_t end, bool isComposing) {
        struct {
            EvtComposition head;
            char16_t text[16] = {};
        } composition = {{.start = start, .end = end, .isComposing = isComposing}};
        text.copy(composition.text, 15);
        composition.head.textBytes = composition.head.size = sizeof composition.text;
        Event(EvtType::kComposition, composition);
    };
    compose(u"abcdxyz", 4, 7, true);
    EXPECT_EQ(CtlEditGetText(box), u"abcdxyz");
    FrameSetFocus(0);
    EXPECT_EQ(CtlEditGetText(box), u"abcd");
    FrameSetFocus(box);
    Key(kKeyEnd);
    EXPECT_EQ(Keep(box, u"x"), u"abcd");
    Event(EvtType::kImeState, EvtImeState{0, 1, uint32_t(ImeLanguage::kJapanese)});
    compose(u"abcxyz", 100, 200, false);  // far beyond the end of the text
    EXPECT_EQ(CtlEditGetText(box), u"abcx");
}

}  // namespace
