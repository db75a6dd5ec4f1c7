// Says that the account's e-mail address isn't confirmed yet: UiUnconfirmedEmailProc of UiLogin.h.
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t {
    kAddress = 0,
    kChange = 1,
    kSendAgain = 2,
    kSkip = 3,
    kCancel = 4,
    kError = 5,
    kWait = 6,
    kTitle = 7,
};
constexpr TextId kTextTitle = 333, kTextAddress = 334, kTextChange = 335, kTextSendAgain = 336, kTextSkip = 337;

class UnconfirmedEmail : public UiStackForm {
    void OnCreate(UserWord address) override {
        AddTitle(kTitle, u"TxtTitle", kTextTitle);
        AddMarkup(kAddress, u"TxtAddress",
                  TextEncodeFormat(kTextAddress, {{kStr1, reinterpret_cast<const char16_t*>(address)}}));
        AddMarkup(kChange, u"TxtChange", TextEncodeId(kTextChange));
        AddMarkup(kSendAgain, u"TxtSendAgain", TextEncodeId(kTextSendAgain));
        AddMarkup(kSkip, u"TxtSkip", TextEncodeId(kTextSkip));
        for (Child text : {kChange, kSendAgain, kSkip}) {
            CtlTextMlSetColor(Get(text), kUiPlainText);
            CtlTextMlSetLinkColor(Get(text), kUiLink);
            CtlTextMlSetLinkHoverColor(Get(text), kUiLinkHover);
        }
        AddButton(kCancel, u"BtnCancel", kTextCancel, kCtlBtnTakesEscape);
    }
    void StackParts(UiStack& stack) const override {
        for (Child text : {kTitle, kAddress, kChange, kSendAgain, kSkip}) {
            stack.Place(Get(text), kUiFullRow);
            stack.Gap(kMarginsTop, LineHeight());
        }
        StackButtons(stack, {kCancel});
    }

    void OnChildNotify(const FrNotify& notify) override {
        const bool isLink = notify.code == kCtlTextMlLinkActivated;
        switch (notify.childId) {
            case kChange:
                if (isLink) CtlNotify(Frame(), kUiUnconfirmedEmailChange);
                break;
            case kSendAgain:
                if (isLink) SendAgain();
                break;
            case kSkip:
                if (isLink) CtlNotify(Frame(), kUiUnconfirmedEmailSkipped);
                break;
            case kCancel:
                if (notify.code == kCtlBtnActivated) CtlNotify(Frame(), kUiLoginStepCancelled);
                break;
            case kWait:
                if (notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kValidation);
                break;
            case kError:
                if (notify.code == kUiDialogClosed) OnErrorRead();
                if (notify.code == kUiDialogAgreed) SendAgain();  // the player has logged in again, or wants to retry
                break;
        }
    }

    void OnPostedMessage(const FrPosted& posted) override {
        if (!UiReadPosted(posted, GcPosted::kValidation, m_result)) return;
        CloseWaitDialog(kWait);
        if (m_result == 0)
            CtlNotify(Frame(), kUiUnconfirmedEmailSentAgain);
        else if (m_result == kGcCancelled)
            FrameEnable(Frame(), true);
        else
            UiErrorDialogCreate(Frame(), kError, {GcPosted::kValidation, m_result});
    }
    // Cancels this step if the player was logged out, and hasn't logged in again.
    void OnErrorRead() const {
        if (m_result == kUiErrorLoggedOut)
            CtlNotify(Frame(), kUiLoginStepCancelled);
        else
            FrameEnable(Frame(), true);
    }

    void SendAgain() const {
        DisableAndOpenWaitDialog(kWait);
        GcValidationRequest();
    }

    uint32_t m_result = 0;
};

}  // namespace

UserWord UiUnconfirmedEmailProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<UnconfirmedEmail>(msg, data, result);
}
