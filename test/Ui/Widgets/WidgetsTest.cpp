#include "Engine/Controls/CtlFrameList.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiCountdown.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiBarPainter.h"
#include "Ui/Widgets/UiCtlProgress.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "Ui/Widgets/UiFrameQueue.h"
#include "Ui/Widgets/UiSmall.h"
#include "test/Ui/Kit/KitFixture.h"

namespace {

// A notice with a creation parameter reports at once that it is done, so it is never shown.
UserWord Notice(const FrameMsg& msg, void* data, void*) {
    if (msg.code == kFrCreate && FrameData<UserWord>(data)) FrameNotifyParent(msg.frame, kUiQueuedIsDone);
    if (msg.code == kFrMeasure) *FrameData<FrMeasure>(data).wanted = {40, 20};
    return 0;
}

TEST_F(Kit, QueuesShowOneChildAtATimeByPriorityAndAge) {
    const HFrame queues[] = {Make(UiFrameQueueProc, kUiQueueEndsWhenEmpty, {0, 0, 200, 100}, 1, 0),
                             Make(UiFrameQueueProc, 0, {824, 668, 1024, 768}, 2, 0),
                             Make(UiFrameQueueProc, 0, {412, 334, 612, 434}, 3, 1)};
    const HFrame empty = UiFrameQueueAdd(queues[1], {0, 9, Notice, 1});
    std::vector<HFrame> added;
    for (int queue : {1, 0, 1, 2}) added.push_back(UiFrameQueueAdd(queues[queue], {0, int32_t(added.size()), Notice}));
    const std::pair<size_t, Vec2> turns[] = {{0, {160, 80}}, {3, {80, 40}}, {1, {0, 0}}, {2, {160, 80}}};
    for (const auto& [turn, place] : turns) {
        Step();
        for (HFrame child : added)
            EXPECT_EQ(FrameIsValid(child) && FrameIsVisible(child), child == added[turn]) << turn;
        EXPECT_EQ(FrameGetPlacement(added[turn]).position, place);
        if (turn == 1)
            FrameDestroy(added[turn]);
        else
            FrameNotifyParent(added[turn], kUiQueuedIsDone);
    }
    EXPECT_FALSE(FrameIsValid(queues[0]));
    FrameNotifyParent(empty, kUiQueuedWaitsAgain);
    EXPECT_TRUE(FrameIsVisible(empty));

    for (int32_t i = 0; i < 1100; ++i) UiFrameQueueAdd(queues[2], {0, i, Notice});
    EXPECT_EQ(UiGetChildren(queues[2]).size(), 1000u);
}

TEST_F(Kit, AMenuIsFilledWhenItOpensAndTellsWhatWasPicked) {
    const UiMenuButton button = {UiCtlToggleProc};
    const HFrame menu = Make(UiCtlDropMenuProc, 0, {100, 400, 124, 424}, 7, UserWord(&button));
    for (bool picks : {false, true}) {
        Click(menu, {5, 5});
        EXPECT_EQ(TakeNotices(), "7:6");
        UiDropMenuAdd(menu, {.value = 42, .iconProc = UiCtlToggleProc});
        UiDropMenuAddSeparator(menu, nullptr);
        Step();
        const HFrame list = FrameGetChild(menu, 1);
        Click(picks ? CtlFrameListGetItem(list, 2) : menu, {5, 5});
        EXPECT_EQ(TakeNotices(), picks ? "7:7=42" : "");
        EXPECT_FALSE(FrameGetChild(menu, 1));
    }
}

TEST_F(Kit, AMenusButtonIsDrawnAgainWhenTheMenuIsSwitchedOnOrOff) {
    static int s_draws;
    const UiMenuButton button = {[](const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrQueryBase) CtlSetBase(data, UiCtlToggleProc);
        s_draws += msg.code == kFrDrawElement;
        return FrameDefaultProc(msg, data, result);
    }};
    const HFrame menu = Make(UiCtlDropMenuProc, 0, {100, 400, 124, 424}, 7, UserWord(&button));
    for (bool isOn : {false, true}) {
        Step();
        s_draws = 0;
        FrameEnable(menu, isOn);
        Step();
        EXPECT_GT(s_draws, 0);
    }
}

TEST(Countdown, GoesByWholeSecondsRoundedDown) {
    UiCountdown countdown;
    countdown.SetSecondsPastEnd(2);
    EXPECT_FALSE(countdown.AdvanceAndReportNewSecond(0.95f));
    EXPECT_TRUE(countdown.AdvanceAndReportNewSecond(0.2f));
    countdown.AdvanceAndReportNewSecond(-78.65f);
    EXPECT_EQ(countdown.GetSecondsPastEnd(), -76);
}

TEST(Bars, SlideTheirPictureWithTheValue) {
    const UiFillImage image = {{}, 256, 180, 186};
    EXPECT_EQ(UiFillImageTextureRange(image, 106, 0), (Vec2{180.0f / 256, 286.0f / 256}));
    EXPECT_EQ(UiFillImageTextureRange(image, 106, 1), (Vec2{80.0f / 256, 186.0f / 256}));
}

TEST_F(KitGallery, ShowsBarsAndSmallControls) {
    float y = 20;
    auto bar = [&](FrameProc proc, uint32_t style, uint32_t value, float height = 22) {
        const HFrame made = Put(window, proc, style, {20, y, 320, y + height});
        CtlProgressSetValue(made, value);
        y += 34;
        return made;
    };
    UiProgressStatusSetFill(bar(UiCtlProgressStatusProc, 0, 300), UiStatusFill::kHealth);
    for (uint32_t fill = 0; fill <= uint32_t(UiStatusFill::kPlain); ++fill) {
        const HFrame status =
            bar(UiCtlProgressStatusProc, kCtlProgressShowsValue | (fill == 3 ? 0x4000 : 0), 30 + 5 * fill);
        UiProgressStatusSetFill(status, UiStatusFill(fill));
        UiProgressSetArrows(status, int32_t(fill) - 4);
        UiProgressStatusSetSelected(status, fill == 1);
        if (fill == 5) UiProgressStatusSetMarker(status, 80);
    }
    for (uint32_t style = 0; style < 4; ++style)
        UiProgressBarSetStyle(bar(UiCtlProgressBarProc, kCtlProgressShowsPercent, 20 + 20 * style), UiBarStyle(style));
    UiProgressTintSetFillColor(bar(UiCtlProgressTintProc, 0, 60), 0xFF4080FF);
    UiProgressThinSetColor(bar(UiCtlProgressThinProc, 0, 60, 3), 0xFF80FF80);
    const HFrame upright = Put(window, UiCtlProgressStatusProc, 0, {350, 20, 372, 220});
    CtlProgressSetValue(upright, 25);
    UiProgressStatusSetFill(upright, UiStatusFill::kEnergy);

    Put(window, UiCtlSeparatorProc, 0, {400, 20, 700, 28});
    Put(window, UiCtlSeparatorProc, kUiSeparatorIsThick, {400, 40, 700, 52});
    Put(window, UiCtlSeparatorProc, kUiSeparatorIsVertical, {720, 20, 727, 120});
    Put(window, UiCtlBulletProc, 0, {400, 70, 415, 83});
    Put(window, UiCtlAnimSelectionProc, 0, {430, 70, 494, 134});
    Put(window, UiCtlSliderSkinProc, 0, {400, 150, 700, 182});
    Put(window, UiCtlTitledPanelProc, 0, {400, 220, 700, 300});
    Put(window, CtlDefProc, 0, {400, 320, 700, 420}, UiArtPanel);
    Put(window, CtlBtnProc, 0, {400, 440, 432, 456}, UiArtImageButton);

    auto at = [](const ImgPicture& sheet, uint32_t x, uint32_t row) {
        return reinterpret_cast<const GrArgb*>(sheet.levels[0])[row * kScreen.width + x] & 0xFFFFFF;
    };
    int steps = 0;
    const ImgPicture& sheet = Draw([&](const ImgPicture&) { return ++steps > 40; });
    if (const char* path = getenv("GALLERY")) Save(sheet, path);
    EXPECT_EQ(at(sheet, 40, 31), at(sheet, 310, 31));  // a value above the maximum fills the bar
    EXPECT_EQ(at(sheet, 330, 31), at(sheet, 10, 31));  // nothing is drawn beyond the bar
    EXPECT_GT(at(sheet, 361, 200) & 255, 150u);        // an upright bar fills from below
    EXPECT_LT(at(sheet, 361, 100) & 255, 60u);
}

}  // namespace
