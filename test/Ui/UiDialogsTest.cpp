#include "Engine/Controls/CtlInstance.h"
#include "Ui/UiDialogs.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

using UiDialogs = ControlTest;

TEST_F(UiDialogs, TellWhenTheyWereRead) {
    HFrame dialog = UiMessageDialogCreate(window, 7, TextEncodeId(8));
    Step();
    CtlNotify(FrameGetChild(dialog, 0), kDlgMsgLink, 99);
    EXPECT_EQ(TakeNotices(), "");
    Key(kKeyEnter);
    EXPECT_EQ(TakeNotices(), "7:6");
    EXPECT_FALSE(FrameIsValid(dialog));
}

TEST_F(UiDialogs, AskWhereThereIsAChoice) {
    for (bool agrees : {true, false}) {
        HFrame dialog = UiErrorDialogCreate(window, 7, {GcPosted::kGameConnected, 104});
        Step();
        Key(agrees ? kKeyEnter : kKeyEscape);
        EXPECT_EQ(TakeNotices(), agrees ? "7:7" : "7:6");
        EXPECT_FALSE(FrameIsValid(dialog));
    }
}

TEST_F(UiDialogs, WaitOutOfSightForAQuickAnswer) {
    HFrame wait = FrameCreate(window, 0, 7, DlgNetCancel);
    Step(2900);
    EXPECT_FALSE(FrameIsVisible(wait));
    Step(200);
    EXPECT_TRUE(FrameIsVisible(wait));
    Key(kKeyEscape);
    EXPECT_EQ(TakeNotices(), "7:7");
    EXPECT_TRUE(FrameIsValid(wait));
}

TEST_F(UiDialogs, AnswerThemselvesWhenTheTimeIsOver) {
    HFrame box = FrameCreate(window, 0, 7, DlgTimeout, UserWord(TextEncodeId(8)));
    FrameSetTimer(box, 2, 0);
    for (uint32_t ms : {16, 1000, 900}) Step(ms);
    EXPECT_EQ(TakeNotices(), "");
    Step(200);
    EXPECT_EQ(TakeNotices(), "7:9");
    EXPECT_FALSE(FrameIsValid(box));
}

}  // namespace
