#include "Engine/Controls/CtlEditAutoComplete.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

constexpr uint32_t kName = 0x24B800;  // the style for names: words of letters and digits, each with one capital

class Completions : public ControlTest {
protected:
    Completions() { ExpectTexts(); }
    // Returns the names as coded strings.
    static std::u16string Words(std::initializer_list<const char16_t*> names) {
        std::u16string words;
        for (const char16_t* name : names) words += u"\u0108\u0107" + std::u16string(name) + u'\u0001' + u'\0';
        return words;
    }
    HFrame MakeBox(const std::u16string& words, uint32_t style = kName) {
        HFrame box = Make(CtlEditAutoCompleteProc, style, {100, 300, 300, 330});
        CtlEditSetWords(box, words);
        FrameSetFocus(box);
        return box;
    }
    static void AnswerWord(HFrame box, int32_t id, const char16_t* text) {
        DeliverText(CtlFrameListGetItem(FrameGetChild(box, 0), id), 0, text);
    }
    std::u16string TypeInto(HFrame box, const char16_t* typed) {
        Type(typed);
        return CtlEditGetText(box);
    }
};

TEST_F(Completions, AddTheRestOfAWord) {
    HFrame box = MakeBox(Words({u"Alan", u"Albert", u"ALAN"}), kName | kCtlEditListsAllWords);
    const HFrame list = FrameGetChild(box, 0);
    AnswerWord(box, 1024, u"Alan");
    AnswerWord(box, 1025, u"Albert");
    EXPECT_FALSE(CtlFrameListGetItem(list, 1026));
    EXPECT_EQ(TypeInto(box, u"a"), u"Alan");
    EXPECT_EQ(TypeInto(box, u"l"), u"Alan");
    EXPECT_EQ(TypeInto(box, u"b"), u"Albert");
    EXPECT_FALSE(CtlFrameListIsItemVisible(list, 1024));
    Key(kKeyBackspace);
    EXPECT_EQ(CtlEditGetText(box), u"Alb");
    Key(kKeyDown);
    EXPECT_EQ(CtlEditGetText(box), u"Albert");
    Key(kKeyDown);
    EXPECT_EQ(CtlEditGetText(box), u"Alb");

    CtlEditSetWords(box, Words({u"Bert", u"Albert"}));
    EXPECT_FALSE(CtlFrameListGetItem(list, 1024));
    EXPECT_TRUE(CtlFrameListGetItem(list, 1025));
    Key(kKeyUp);
    Step();
    Click(CtlFrameListGetItem(list, 1025), {5, 5});
    EXPECT_EQ(CtlEditGetText(box), u"Albert");
    EXPECT_FALSE(FrameGetChild(box, 0));
    EXPECT_EQ(TypeInto(box, u"x"), u"X");  // the whole word was selected
    FrameSetFocus(0);
    EXPECT_FALSE(FrameGetChild(box, 0));
}

TEST_F(Completions, HideAWordEvenWhileItIsPressed) {
    HFrame box = MakeBox(Words({u"Alan", u"Albert"}), kName | kCtlEditListsAllWords);
    const HFrame list = FrameGetChild(box, 0);
    AnswerWord(box, 1024, u"Alan");
    AnswerWord(box, 1025, u"Albert");
    EXPECT_EQ(TypeInto(box, u"al"), u"Alan");
    Step();
    Press(CtlFrameListGetItem(list, 1025), {5, 5});
    TypeInto(box, u"a");
    ASSERT_FALSE(CtlFrameListIsItemVisible(list, 1025));
    Step();
    EXPECT_FALSE(CtlFrameListGetSelection(CtlViewGetContent(list)).isSome);
}

TEST_F(Completions, AcceptWordsThatTheBoxShortens) {
    HFrame box = MakeBox(Words({u"x"}), kName | kCtlEditListsAllWords);
    CtlEditSetMaxCount(box, 20);
    AnswerWord(box, 1024, u"Abcdefghijkl-Mnopqrstuvwxyz");
    EXPECT_EQ(TypeInto(box, u"a"), u"Abcdefghijklmnopqrs");
    EXPECT_EQ(TypeInto(box, u"z"), u"Az");
}

TEST_F(Completions, DontInterruptAnUnfinishedSyllable) {
    HFrame box = MakeBox(Words({u"x"}), kCtlEditComposes | kCtlEditListsAllWords);
    AnswerWord(box, 1024, u"\uAE30\uC601");
    Event(EvtType::kImeState, EvtImeState{0, 1, uint32_t(ImeLanguage::kKorean)});
    struct {
        EvtComposition head;
        char16_t text[2];
    } composition = {{.start = 0, .end = 1, .isComposing = true, .isSingleCharacter = true}, {u'\uAE30', 0}};
    composition.head.textBytes = composition.head.size = sizeof composition.text;
    Event(EvtType::kComposition, composition);
    EXPECT_EQ(CtlEditGetText(box), u"\uAE30");
    composition.text[0] = u'\uAE40';
    Event(EvtType::kComposition, composition);
    EXPECT_EQ(CtlEditGetText(box), u"\uAE40");
}

}  // namespace
