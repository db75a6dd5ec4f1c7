// GmAnnouncementProc and GmNotifyTextProc (GmSocial.h): the server's messages to the player.
#include "Const/ConstFont.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Chat/GmSocial.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmMessageInQueue.h"

namespace {

class NotifyText : public GmMessageInQueue<> {
    void OnCreate(UserWord text) override {
        FrameIgnoreMouse(Frame());
        FrameSetAlpha(Frame(), 0);
        const HFrame label = AddText(0, kUiStacked | kCtlTextIsCentered | kCtlTextIsMiddle);
        FrameSetFont(label, kStyleLabel);
        CtlTextSetGlyphFlags(label, kGrTextOutline);
        CtlTextSetColor(label, kUiPlainText);
        CtlTextSetText(label, CodedString(text));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlTextArrived) ShowWhenTurnComes(GmTextDisplaySeconds(CtlTextGetText(notify.child)));
    }
    float Begin(float readingSeconds) override { return std::max(readingSeconds + 1, 4.0f); }
    void StackChildren(UiStack& stack) const override { stack.Place(Get(0), kMarginsFill); }
};

}  // namespace

UserWord GmNotifyTextProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<NotifyText>(msg, data, result);
}

UserWord GmAnnouncementProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlDefGroupProc);
    if (msg.code == kFrCreate) {
        const CtlViewChild text = {0, CtlTextMlProc, FrameData<UserWord>(data)};
        EdCheck(text.createParam);
        FrameCreate(msg.frame, kFrFillsParent | kCtlViewHasBarRight, 0, UiViewProc, UserWord(&text));
    }
    return FrameDefaultProc(msg, data, result);
}
