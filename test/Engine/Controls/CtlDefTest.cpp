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
    FrameSetFocus(group);  // and hands it on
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

}  // namespace
