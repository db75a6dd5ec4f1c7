#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

using CtlTexts = ControlTest;

TEST_F(CtlTexts, ShowOnlyWhatTheyWaitFor) {
    ExpectTexts();
    HFrame text = Make(CtlTextProc, 0, {100, 100, 300, 140}, 7, UserWord(TextEncodeId(1500)));
    EXPECT_EQ(CtlTextGetText(text), u"");
    DeliverText(text, 1, u"other");
    EXPECT_EQ(CtlTextGetText(text), u"");
    DeliverText(text, 0, u"first");
    EXPECT_EQ(CtlTextGetText(text), u"first");
    EXPECT_EQ(TakeNotices(), "7:6");

    FrameSetLanguage(0);
    EXPECT_EQ(CtlTextGetText(text), u"");
    CtlTextSetBaseText(text, u"7");
    DeliverText(text, 0, u"late");
    FrameSetLanguage(0);
    EXPECT_EQ(CtlTextGetText(text), u"7");
    EXPECT_EQ(TakeNotices(), "");
}

TEST_F(CtlTexts, ChangeTheirTintWithoutANewLayout) {
    HFrame text = Make(CtlTextProc, kCtlTextHasTint);
    CtlTextSetTint(text, 0x80FF0000);
    CtlTextSetBaseText(text, u"Hello");
    Step();
    CtlTextSetTint(text, 0xFF00FF00);
    CtlTextSetBaseText(text, u"");
    Step();
    CtlTextSetTint(text, 0xFF0000FF);  // the letters are gone: there is nothing to tint
    FrameDestroy(text);
}

TEST_F(CtlTexts, AskTheirParentToBeSelected) {
    const struct {
        uint32_t style;
        bool isSelected;
        const char *press, *release;
    } cases[] = {{0, false, "7:7 7:8", ""}, {0, true, "7:8", ""}, {kCtlSelectableActsOnRelease, false, "7:7", "7:8"}};
    for (const auto& c : cases) {
        HFrame item = Make(CtlTextSelectableProc, c.style);
        if (c.isSelected) CtlTextSelectableSelect(item);
        Press(item, {5, 5});
        EXPECT_EQ(TakeNotices(), c.press);
        Release(item, {5, 5});
        EXPECT_EQ(TakeNotices(), c.release);
        EXPECT_EQ(CtlTextSelectableIsSelected(item), c.isSelected);
        FrameEnable(item, false);
        EXPECT_EQ(TakeNotices(), c.isSelected ? "7:6" : "");
        FrameDestroy(item);
    }
}

TEST_F(CtlTexts, SortByTheirNumbersAndWithoutAccents) {
    const char16_t* inOrder[] = {u"",
                                 u"Item",
                                 u"item 9",
                                 u"Item 010",
                                 u"ITEM 11a",
                                 u"item 11b",
                                 u"item 123456789012345678901",
                                 u"item 123456789012345678902",
                                 u"item x",
                                 u"Nächster Feind",
                                 u"Nur auswählen",
                                 u"öffnen",
                                 u"Żaba",
                                 u"Zoom"};
    for (size_t a = 0; a < std::size(inOrder); ++a)
        for (size_t b = 0; b < std::size(inOrder); ++b)
            EXPECT_EQ(CtlTextSelectableCompareNumeric(inOrder[a], inOrder[b]), a > b) << a << ' ' << b;
}

}  // namespace
