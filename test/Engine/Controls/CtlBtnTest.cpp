#include "Engine/Controls/CtlBtn.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

using CtlButtons = ControlTest;

constexpr Vec2 kInside = {20, 10}, kOutside = {-50, 10};

TEST_F(CtlButtons, ActWhenTheyAreReleasedOnThemselves) {
    HFrame button = Make(CtlBtnProc);
    Press(button, kInside);
    EXPECT_TRUE(CtlBtnIsPressed(button));
    MoveTo(button, kOutside);
    EXPECT_FALSE(CtlBtnIsPressed(button));
    Release(button, kOutside);
    EXPECT_EQ(TakeNotices(), "");
    Press(button, kInside);
    MoveTo(button, kOutside);
    MoveTo(button, kInside);
    Release(button, kInside);
    EXPECT_EQ(TakeNotices(), "7:6");
    FrameEnable(button, false);
    Click(button, kInside);
    CtlBtnActivate(button);
    EXPECT_EQ(TakeNotices(), "");

    HFrame quick = Make(CtlBtnProc, kCtlBtnActsOnPress, {400, 100, 500, 140}, 8);
    Press(quick, kInside);
    EXPECT_EQ(TakeNotices(), "8:6");
    Release(quick, kInside);
    EXPECT_EQ(TakeNotices(), "");
}

TEST_F(CtlButtons, KeepOneRadioButtonCheckedInEachGroup) {
    HFrame radios[4];
    for (int i = 0; i < 4; ++i)
        radios[i] = Make(CtlBtnProc, kCtlBtnIsRadio | (i == 2 ? kCtlBtnStartsGroup : 0u),
                         {100, 100 + 50.f * i, 200, 140 + 50.f * i}, i);
    auto checked = [&] {
        std::string all;
        for (HFrame radio : radios) all += CtlBtnIsChecked(radio) ? '1' : '0';
        return all;
    };
    for (HFrame radio : radios) CtlBtnSetChecked(radio, true);
    EXPECT_EQ(TakeNotices(), "");
    CtlBtnActivate(radios[3]);
    EXPECT_EQ(checked(), "1101");
    EXPECT_EQ(TakeNotices(), "3:6");
    CtlBtnActivate(radios[0]);
    EXPECT_EQ(checked(), "1001");
    CtlBtnActivate(radios[1]);
    EXPECT_EQ(checked(), "0101");
    EXPECT_EQ(TakeNotices(), "0:6 1:7 1:6");
    HFrame box = Make(CtlBtnProc, kCtlBtnIsCheckBox);
    CtlBtnActivate(box);
    CtlBtnActivate(box);
    EXPECT_EQ(TakeNotices(), "7:7 7:6 7:8 7:6");
}

TEST_F(CtlButtons, ArePressedByTheMarkedLetter) {
    const struct {
        const char16_t* text;
        uint32_t key;
        bool isPressed;
    } cases[] = {{u"_save", 'S', true}, {u"Save _2", '2', true}, {u"save_", 'S', false}, {u"_\u00E4ndern", 228, false}};
    for (const auto& c : cases) {
        HFrame button = Make(CtlBtnProc);
        CtlBtnSetBaseText(button, c.text);
        FrKeyBindings bindings = FrameKeyGetBindings();
        bindings[kKeyF1] = c.key;
        FrameKeySetBindings(bindings);
        Key(kKeyF1);
        EXPECT_EQ(TakeNotices(), c.isPressed ? "7:6" : "") << c.key;
        CtlBtnSetBaseText(button, u"none");
        Key(kKeyF1);
        EXPECT_EQ(TakeNotices(), "");
        FrameDestroy(button);
    }
}

TEST_F(CtlButtons, ThatBlinkEndVisible) {
    static std::string s_shown;
    HFrame button = Make(CtlBtnProc);
    FrameHandlerPush(
        button,
        [](const FrameMsg& msg, void* data, void* result) {
            if (msg.frame && msg.code == CtlBtnDrawCaption)
                s_shown += CtlBtnDrawCaption.Read(data).isHidden ? '0' : '1';
            return FrameDefaultProc(msg, data, result);
        },
        0);
    CtlBtnSetBaseText(button, u"Hello");
    Step();
    s_shown.clear();
    CtlBtnSetBlinking(button, 0.5f);
    for (int i = 0; i < 16; ++i) Step(100);
    EXPECT_EQ(s_shown, "0101");
    CtlBtnSetBlinking(button, 0);
    for (int i = 0; i < 16; ++i) Step(100);
    EXPECT_EQ(s_shown, "01011");
}

TEST_F(CtlButtons, OfTextDontActWhenDisabledWhileTheKeyIsHeld) {
    HFrame link = Make(CtlTextBtnProc, kCtlTakesFocus);
    CtlTextBtnSetBaseText(link, u"Link");
    FrameSetFocus(link);
    TakeNotices();
    KeyDown(kKeyEnter);
    EXPECT_EQ(TakeNotices(), "");
    KeyUp(kKeyEnter);
    EXPECT_EQ(TakeNotices(), "7:6");
    KeyDown(kKeyEnter);
    FrameEnable(link, false);
    KeyUp(kKeyEnter);
    EXPECT_EQ(TakeNotices(), "");
}

}  // namespace
