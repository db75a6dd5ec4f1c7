// Changes the account's e-mail address: UiChangeEmailProc of UiLogin.h.
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t {
    kAccount = 0,
    kAddress = 1,
    kRepeated = 2,
    kPassword = 3,
    kAddressLabel = 4,
    kRepeatedLabel = 5,
    kPasswordLabel = 6,
    kSubmit = 7,
    kCancel = 8,
    kWait = 9,
    kMessage = 10,
    kTitle = 11,
};
constexpr TextId kTextTitle = 311, kTextAccount = 310, kTextAddress = 312, kTextRepeated = 313, kTextPassword = 172,
                 kTextSubmit = 33;
constexpr TextId kTextInvalidAddress = 1276, kTextDiffers = 316, kTextIsPresent = 317;
constexpr uint32_t kPasswordSize = 101;  // includes the terminator

class ChangeEmail : public UiForm {
    void OnCreate(UserWord) override {
        char16_t account[kUiAccountNameSize];
        GcGetLoginName(account, std::size(account));
        m_account = account;
        AddTitle(kTitle, u"TxtTitle", kTextTitle);
        AddMarkup(kAccount, u"TxtAccount", TextEncodeFormat(kTextAccount, {{kStr1, account}}));
        AddLabel(kAddressLabel, u"TxtEmail1", kTextAddress);
        AddEditBox(kAddress, u"EditEmail1", kUiAccountNameSize);
        AddLabel(kRepeatedLabel, u"TxtEmail2", kTextRepeated);
        AddEditBox(kRepeated, u"EditEmail2", kUiAccountNameSize);
        AddLabel(kPasswordLabel, u"TxtPass", kTextPassword);
        AddEditBox(kPassword, u"EditPass", kPasswordSize, kCtlEditIsPassword);
        for (Child label : {kAddressLabel, kRepeatedLabel, kPasswordLabel}) CtlTextSetColor(Get(label), kUiLink);
        AddButton(kSubmit, u"BtnSubmit", kTextSubmit, uint32_t(kCtlBtnTakesEnter) | kFrDisabled);
        AddButton(kCancel, u"BtnCancel", kTextCancel, kCtlBtnTakesEscape);
        FrameSetForm(Frame(), u"ActCtlChangeEmail");
    }

    void OnChildNotify(const FrNotify& notify) override {
        switch (notify.childId) {
            case kAddress:
            case kRepeated:
            case kPassword:
                if (notify.code == kCtlEditChanged) UpdateButton();
                break;
            case kSubmit:
                if (notify.code == kCtlBtnActivated) Submit();
                break;
            case kCancel:
                if (notify.code == kCtlBtnActivated) CtlNotify(Frame(), kUiLoginStepCancelled);
                break;
            case kWait:
                if (notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kChangeAccountName);
                break;
            case kMessage:
                if (notify.code == kUiDialogClosed) TypeAgain();
                if (notify.code == kUiDialogAgreed) Submit();  // the player wants to try again, or has logged in again
                break;
        }
    }

    void OnPostedMessage(const FrPosted& posted) override {
        GcAccountNameResult result;
        if (!UiReadPosted(posted, GcPosted::kAccountName, result)) return;
        CloseWaitDialog(kWait);
        if (result.result == 0)
            FrameNotifyParent(Frame(), kUiChangeEmailDone, &result);
        else if (result.result == kGcCancelled)
            Resume();
        else
            UiErrorDialogCreate(Frame(), kMessage, {GcPosted::kAccountName, result.result, result.newName});
    }

    void Submit() const {
        const std::u16string address = CtlEditGetText(Get(kAddress));
        const UiAccountNameCheck check = UiAccountNameTest(address, 0);
        if (check.fault != UiAccountNameFault::kNone)
            return Refuse(TextEncodeFormat(kTextInvalidAddress, {{kStr1, check.shown.c_str()}}));
        if (check.shown == m_account) return Refuse(TextEncodeId(kTextIsPresent));
        if (address != CtlEditGetText(Get(kRepeated))) return Refuse(TextEncodeId(kTextDiffers));
        DisableAndOpenWaitDialog(kWait);
        std::u16string password = CtlEditGetText(Get(kPassword));
        GcChangeAccountName(address.c_str(), password.c_str());
        CtlEditEraseSecret(password);
    }
    void Refuse(CodedString reason) const {
        FrameEnable(Frame(), false);
        UiMessageDialogCreate(Frame(), kMessage, reason);
    }

    void Resume() const {
        FrameEnable(Frame(), true);
        FrameSetFocus(Get(kPassword));
    }
    void TypeAgain() const {
        CtlEditSetText(Get(kPassword), u"");
        Resume();
        UpdateButton();
    }
    void UpdateButton() const {
        FrameEnable(Get(kSubmit), CtlEditGetTextLength(Get(kAddress)) && CtlEditGetTextLength(Get(kRepeated)) &&
                                      CtlEditGetTextLength(Get(kPassword)));
    }

    std::u16string m_account;
};

}  // namespace

UserWord UiChangeEmailProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ChangeEmail>(msg, data, result);
}
