#include "test/Ui/Kit/KitFixture.h"

namespace {

TEST_F(KitGallery, LooksLikeTheGame) {
    HFrame dialog = Panel(UiCtlDlgProc, kUiDlgHasClose, {30, 30, 480, 370});
    Button(dialog, kUiBtnHasFace, 10, 20, u"Button");
    HFrame held = Button(dialog, kUiBtnHasFace, 150, 20, u"Held");
    FrameEnable(Button(dialog, kUiBtnHasFace, 290, 20, u"Disabled"), false);
    Button(dialog, kUiBtnHasFace | kCtlBtnTakesEnter, 10, 70, u"Enter");
    CtlBtnSetChecked(Button(dialog, kUiBtnHasFace | kCtlBtnIsCheckBox, 150, 70, u"On"), true);
    HFrame small = Button(dialog, kUiBtnHasFace, 290, 70, u"Small");
    FrameHandlerSetFlags(small, UiCtlBtnProc, kUiBtnIsCompact, 0);
    for (float x = 10; bool isOn : {false, true}) {
        for (bool isEnabled : {true, false}) {
            HFrame box = Button(dialog, kCtlBtnIsCheckBox, x, 115, u"Box");
            CtlBtnSetChecked(box, isOn);
            FrameEnable(box, isEnabled);
            x += 90;
        }
    }
    CtlEditSetText(Put(dialog, UiCtlEditFieldProc, 0, {10, 170, 200, 200}), u"Some text");
    HFrame focused = Put(dialog, UiCtlEditFieldProc, 0, {220, 170, 410, 200});
    CtlEditSetText(focused, u"Typed text");
    HFrame bars[] = {Put(dialog, UiCtlScrollProc, 0, {395, 210, 411, 300}),
                     Put(dialog, UiCtlScrollProc, kCtlScrollIsHorizontal, {10, 280, 380, 296})};
    for (HFrame bar : bars) {
        CtlScrollSetRange(bar, {0, 300});
        CtlScrollSetPage(bar, 100);
        CtlScrollSetPosition(bar, 50);
    }
    HFrame title = Put(dialog, UiCtlTitleTextProc, 0, {10, 220, 220, 260});
    CtlTextSetBaseText(title, u"A title");
    Put(dialog, UiCtlBtnExpandProc, 0, {240, 225, 256, 241});
    HFrame row = Put(dialog, UiCtlRowBtnProc, kCtlBtnIsCheckBox, {265, 215, 385, 265});
    CtlBtnSetBaseText(row, u"Row");
    CtlBtnSetChecked(row, true);

    Panel(UiCtlDlgProc, kUiDlgHasClose | kUiDlgHasTitle, {520, 30, 740, 200});
    Panel(UiCtlDlgProc, kUiDlgHasClose | kUiDlgSizesWidth | kUiDlgSizesHeight, {770, 30, 990, 200});
    HFrame colored = Panel(UiCtlDlgProc, kUiDlgSizesWidth | kUiDlgSizesHeight, {520, 230, 740, 370});
    UiCtlSetBodyColor(colored, 0x80602020);
    Panel(UiCtlDlgProc, kUiDlgIsTranslucent, {770, 230, 990, 370});
    Panel(UiCtlTipProc, kUiTipHasClose, {30, 410, 180, 470});
    UiCtlSetBodyColor(Panel(UiCtlTipProc, 0, {200, 410, 350, 470}), 0xC0204060);
    Panel(UiCtlHintProc, kUiHintHasClose, {370, 410, 520, 470});
    Panel(UiCtlHintProc, kUiHintHasClose | kUiHintIsUrgent, {540, 410, 690, 470});
    Panel(UiCtlHintProc, kUiHintIsCalm, {710, 410, 860, 470});
    for (float x = 30; uint32_t flags : {0u, 1u, 2u, 4u, 8u, 16u, 32u}) {
        Panel(UiCtlImageBorderProc, flags, {x, 490, x + 80, 550});
        x += 100;
    }
    HFrame pages = Put(window, UiCtlPageProc, 0, {30, 570, 330, 740});
    for (int32_t id : {0, 1}) {
        CtlPageAddPage(pages, {nullptr, 0, id, CtlDefGroupProc});
        CtlBtnSetBaseText(FrameGetChild(pages, ~id), id ? u"Another" : u"A page");
    }

    Put(window, UiCtlListBoxProc, 0, {360, 580, 560, 740});
    Put(window, UiCtlDropListProc, 0, {600, 580, 780, 616});
    FrameEnable(Put(window, UiCtlDropListProc, 0, {600, 630, 780, 666}), false);

    FrameSetFocus(focused);
    CtlEditSetSelection(focused, {5, 0});
    Press(held, {20, 10});

    // Pairs of places that must look different.
    // clang-format off
    constexpr struct {
        const char* what;
        ImgPoint one, other;
    } kPairs[] = {
        {"dialog and ground", {250, 315}, {10, 10}},
        {"button, held", {70, 80}, {210, 80}},
        {"button, disabled", {70, 80}, {350, 80}},
        {"button, taking Enter", {70, 80}, {70, 130}},
        {"button, on", {70, 80}, {210, 130}},
        {"box, on", {58, 177}, {238, 177}},
        {"box, disabled", {58, 177}, {150, 177}},
        {"edit box with the focus", {150, 217}, {360, 217}},
        {"thumb and track", {180, 334}, {110, 334}},
        {"thumb and track, upright", {447, 290}, {447, 320}},
        {"title bar and body", {600, 40}, {600, 120}},
        {"coloured body", {600, 300}, {600, 120}},
        {"translucent dialog", {850, 300}, {250, 315}},
        {"tooltip, coloured", {100, 440}, {270, 440}},
        {"hint, urgent", {440, 440}, {620, 440}},
        {"borders", {330, 520}, {70, 520}},
        {"tab that is shown", {100, 575}, {180, 575}},
        {"drop list, disabled", {640, 600}, {640, 650}},
    };
    // clang-format on
    std::string same;
    const ImgPicture& sheet = Draw([&](const ImgPicture& seen) {
        same.clear();
        for (const auto& pair : kPairs) {
            auto at = [&](ImgPoint p) { return &seen.levels[0][4 * (p.y * kScreen.width + p.x)]; };
            int difference = 0;
            for (int i = 0; i < 3; ++i) difference += std::abs(at(pair.one)[i] - at(pair.other)[i]);
            if (difference < 8) same += std::string(pair.what) + "; ";
        }
        return same.empty();
    });
    EXPECT_EQ(same, "");
    if (const char* path = getenv("GALLERY")) Save(sheet, path);
}

TEST_F(Kit, DialogsKnowTheirParts) {
    const FrRect place = {100, 100, 300, 250};
    constexpr uint32_t kSized = kUiDlgSizesWidth | kUiDlgSizesHeight;
    const struct {
        uint32_t flags;
        float x, y;
        uint32_t part;
    } cases[] = {
        {0, 180, 140, kFrPartNone},
        {0, 190, 10, kFrPartNone},
        {kUiDlgHasClose, 180, 140, kFrPartClose},
        {kUiDlgHasClose, 100, 140, kFrPartNone},
        {kUiDlgHasTitle, 100, 140, kFrPartCaption},
        {kUiDlgHasTitle, 100, 129, kFrPartNone},
        {kUiDlgHasTitle | kUiDlgHasClose, 180, 140, kFrPartClose},
        {kSized, 172, 0, kFrPartBottomRight},
        {kSized, 172, 24, kFrPartNone},
        {kSized, 171, 0, kFrPartNone},
        {kSized, 100, 140, kFrPartCaption},
        {kUiDlgSizesWidth, 190, 10, kFrPartRight},
        {kUiDlgSizesHeight, 190, 10, kFrPartBottom},
    };
    for (const auto& test : cases) {
        HFrame dialog = Panel(UiCtlDlgProc, test.flags, place);
        uint32_t part = kFrPartNone;
        FrHitTest hit = {test.x, test.y, 200, 150, &part};
        IFrameMsgSend(IFrameGetRecord(dialog), kFrHitTestOuter, &hit);
        EXPECT_EQ(part, test.part) << test.flags << " at " << test.x << ", " << test.y;
        FrameDestroy(dialog);
    }
}

TEST_F(Kit, EscapeClosesDialogsUnlessThePlayerKeepsThem) {
    const struct {
        uint32_t flags;
        bool keeps, closes;
    } cases[] = {{0, false, false},
                 {kUiDlgHasClose, false, true},
                 {kUiDlgHasClose | kUiDlgKeepsEscape, false, false},
                 {kUiDlgHasClose, true, false}};
    for (const auto& test : cases) {
        HFrame dialog = Panel(UiCtlDlgProc, test.flags, {100, 100, 300, 250});
        PrefSetFlag(kPrefEscapeKeepsWindows, test.keeps);
        Key(kKeyEscape);
        Step();
        EXPECT_EQ(!FrameIsValid(dialog), test.closes) << test.flags << test.keeps;
        if (FrameIsValid(dialog)) FrameDestroy(dialog);
        PrefSetFlag(kPrefEscapeKeepsWindows, false);
    }
}

TEST_F(Kit, MessageBoxesDressTheirParts) {
    HFrame box = Put(window, UiMsgBoxProc, kDlgMsgHasOk | kDlgMsgHasCancel, {100, 100, 500, 300}, UiCtlDlgProc);
    for (HFrame part = FrameEnumChild(box, FrEnum::kFirst); part; part = FrameEnumChild(box, FrEnum::kNext, part))
        EXPECT_TRUE(FrameHasHandler(part, UiCtlBtnProc) || FrameHasHandler(part, UiViewProc)) << FrameGetId(part);
}

TEST_F(Kit, ButtonsCanBeWiderThanTheirText) {
    HFrame button = Button(window, kUiBtnHasFace, 100, 100, u"OK");
    const float width = FrameMeasure(button, {500, 100}).x;
    EXPECT_LT(width, 100);
    FrameHandlerSetFlags(button, UiCtlBtnProc, kUiBtnIsWide, 0);
    FrameInvalidate(button);
    EXPECT_GE(FrameMeasure(button, {500, 100}).x, 100);
    CtlBtnSetBaseText(button, u"A button with more to say than others");
    EXPECT_GT(FrameMeasure(button, {500, 100}).x, 120);
}

}  // namespace
