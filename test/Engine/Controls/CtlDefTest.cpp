#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlPage.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

using Ctl = ControlTest;

TEST_F(Ctl, TabGoesAroundInsideItsGroup) {
    HFrame group = FrameCreate(window, 0, 2, CtlDefGroupProc);
    FrameSetRect(group, {0, 0}, {500, 500});
    HFrame stops[6];
    for (int i = 0; i < 6; ++i) {
        stops[i] = FrameCreate(group, i == 1 ? 0u : kCtlTakesFocus, i, CtlDefProc);
        FrameSetRect(stops[i], {10, float(10 + 50 * i)}, {100, 40});
    }
    FrameEnable(stops[2], false);
    FrameShow(stops[3], false);
    FrameSetAlpha(stops[4], 0);
    Step();
    FrameSetFocus(stops[0]);
    Key(kKeyTab);
    EXPECT_EQ(FrameGetFocus(), stops[5]);
    Key(kKeyTab);
    EXPECT_EQ(FrameGetFocus(), stops[0]);
    Key(kKeyTab, kEvtShift);
    EXPECT_EQ(FrameGetFocus(), stops[5]);
    Key(kKeyTab, kEvtCtrl);
    EXPECT_EQ(FrameGetFocus(), stops[5]);

    FrameSetFocus(0);
    FrameSetFocus(group);  // the group passes the focus on
    EXPECT_EQ(FrameGetFocus(), stops[0]);
    FrameEnable(group, false);
    FrameEnable(group, true);
    EXPECT_TRUE(FrameIsEnabled(stops[2]));

    HFrame alone = Make(CtlDefProc, kCtlTakesFocus, {600, 600, 700, 700}), other = Make(CtlDefProc, kCtlTakesFocus);
    Click(alone, {5, 5});
    EXPECT_EQ(FrameGetFocus(), alone);
    Key(kKeyTab);
    EXPECT_EQ(FrameGetFocus(), alone);
    (void)other;
}

TEST_F(Ctl, AGroupLeavesTheFocusToAModalFrameOverIt) {
    auto make = [&](uint32_t style, HFrame(&stops)[2]) {
        HFrame group = FrameCreate(window, style | kFrTopLevel, 2, CtlDefGroupProc);
        FrameSetRect(group, {0, 0}, {200, 200});
        for (HFrame& stop : stops) {
            stop = FrameCreate(group, kCtlTakesFocus, 1, CtlDefProc);
            FrameSetRect(stop, {0, 0}, {100, 40});
        }
        Step();
        return group;
    };
    HFrame below[2], inBox[2];
    HFrame group = make(0, below);
    FrameSetFocus(below[1]);
    for (HFrame focus : {below[1], below[0]}) {
        HFrame box = make(kFrModal, inBox);
        FrameSetFocus(inBox[1]);
        FrameActivate(group);
        EXPECT_EQ(FrameGetFocus(), inBox[1]);
        FrameDestroy(box);
        EXPECT_EQ(FrameGetFocus(), focus);
        FrameSetFocus(0);
    }
}

TEST_F(Ctl, AClickGivesTheFocusToAWindowAboveAModalFrame) {
    for (bool isModalShown : {true, false}) {
        HFrame modal = FrameCreate(window, kFrModal | kFrTopLevel, 2, CtlDefGroupProc);
        HFrame above = FrameCreate(window, kFrTopLevel, 3, CtlDefGroupProc);
        HFrame box = FrameCreate(above, kCtlTakesFocus, 1, CtlDefProc);
        FrameSetRect(above, {100, 100}, {200, 200});
        FrameSetRect(box, {0, 0}, {100, 40});
        FrameShow(modal, isModalShown);
        Step();
        Click(box, {5, 5});
        EXPECT_EQ(FrameGetFocus(), box);
        FrameSetFocus(0);
        Click(above, {50, 80});  // beside the box
        EXPECT_EQ(FrameGetFocus(), box);
        FrameDestroy(above);
        FrameDestroy(modal);
    }
}

// The parent destroys a control on the control's first notification.
TEST_F(Ctl, ControlsSurviveBeingDestroyedByTheirNotification) {
    const FrameProc destroyer = [](const FrameMsg& msg, void* data, void* result) {
        if (msg.code != kFrChildNotify || FrameData<FrNotify>(data).code < kFrFirstOwnNotify)
            return FrameDefaultProc(msg, data, result);
        FrameDestroy(FrameData<FrNotify>(data).child);
        return UserWord(0);
    };
    HFrame edit = Make(CtlEditProc), pages = Make(CtlPageProc, 0, {400, 100, 700, 400}, 8);
    CtlPageAddPage(pages, {.caption = nullptr, .style = 0, .id = 0, .proc = CtlEditProc});
    CtlPageAddPage(pages, {.caption = nullptr, .style = 0, .id = 1, .proc = CtlDefProc});
    Step();
    FrameSetFocus(CtlPageGetPage(pages, 0));
    FrameHandlerPush(window, destroyer, 0);
    CtlPageShow(pages, 1);
    EXPECT_FALSE(FrameIsValid(pages));
    MoveTo(edit, {5, 5});
    Mouse(EvtType::kMouseDown, edit, {5, 5}, 0, kOsInputDoubleClick);
    EXPECT_FALSE(FrameIsValid(edit));
}

}  // namespace
