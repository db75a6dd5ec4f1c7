// Asks the player to log in again after the login was lost: UiReauthScreenProc of UiLogin.h.
#include "Client/Account/Friend.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t {
    kTitle = 0,
    kCredentials = 1,
    kLogin = 2,
    kCancel = 3,
    kWait = 4,
    kPasswordError = 5,
    kOtherError = 6,
};
constexpr TextId kTextTitle = 343, kTextLogin = 344, kTextCancelLogin = 345;

class Reauth : public UiForm {
public:
    enum Notify : uint32_t { kDone = 6, kCancelled = 7 };

private:
    void OnCreate(UserWord) override {
        FrameHandlerPush(Frame(), UiCtlDlgProc, 0);
        char16_t account[kUiAccountNameSize];
        GcGetLoginName(account, std::size(account));
        const char16_t* character =
            MsCliHasJoinedGame() ? MsCliGetCharacterName() : PrefGetString(kPrefSecurityCharacterName);
        const UiKnownNames known = {account, character};
        uint32_t style = kUiAccountIsFixed | kUiCantRemember;
        if (*character) style |= kUiCharacterIsFixed;
        FrameSetFont(AddTitle(kTitle, u"TxtTitle", kTextTitle), kStyleButton);
        m_credentials = FrameCreate(Frame(), style, kCredentials, UiCredentialsProc, UserWord(&known), u"CtlLogin");
        AddButton(kLogin, u"BtnLogin", kTextLogin, uint32_t(kCtlBtnTakesEnter) | kFrDisabled);
        AddButton(kCancel, u"BtnCancel", kTextCancelLogin, kCtlBtnTakesEscape);
        FrameSetForm(Frame(), u"ActDlgAuth");
        UiCredentialsFocus(m_credentials);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kCredentials && notify.code == kUiCredentialsChanged) UpdateButton();
        if (notify.childId == kWait && notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kLogin);
        const bool isRead = notify.code == kUiDialogClosed || notify.code == kUiDialogAgreed;
        // The account can't be changed here, so both lead to the password.
        if (notify.childId == kPasswordError && isRead) Resume(UiCredentialsFocus);
        if (notify.childId == kOtherError && isRead) Resume(UiCredentialsFocusAccount);
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kCancel) CtlNotify(Frame(), kCancelled);
        if (notify.childId == kLogin) {
            DisableAndOpenWaitDialog(kWait);
            UiLogIn(UiCredentialsGet(m_credentials));
        }
    }

    void OnPostedMessage(const FrPosted& posted) override {
        constexpr uint32_t kFull = 8, kWrongPassword = 11;
        GcLoginResult result;
        if (!UiReadPosted(posted, GcPosted::kLogin, result)) return;
        CloseWaitDialog(kWait);
        if (result.result == 0) {
            if (!MsCliHasJoinedGame()) FriendRepeatStatus();  // during a game, Friend.cpp does this itself
            CtlNotify(Frame(), kDone);
            return;
        }
        if (result.result == kGcCancelled) return Resume(UiCredentialsFocus);
        // The server may have accepted the login before it found that it has no room. This mustn't end a running game.
        if (result.result == kFull) GcAuthSendLogout();
        const Child dialog = result.result == kWrongPassword ? kPasswordError : kOtherError;
        UiErrorDialogCreate(Frame(), dialog, UiErrorOf(result));
    }

    void Resume(const CtlMessage<void()>& focus) const {  // the password stays
        FrameEnable(Frame(), true);
        focus(m_credentials);
    }
    void UpdateButton() const { FrameEnable(Get(kLogin), UiCredentialsAreComplete(m_credentials)); }

    HFrame m_credentials = 0;
};

// The frame around the dialog. Like the frames of other dialogs, it fills the screen.
class ReauthScreen : public UiWindow {
    void OnCreate(UserWord) override { FrameCreate(Frame(), kFrModal | kFrTopLevel, 0, UiWindowProc<Reauth>); }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != Reauth::kDone && notify.code != Reauth::kCancelled) return;
        CtlNotify(Frame(), notify.code == Reauth::kDone ? kUiDialogAgreed : kUiDialogClosed);
        FrameDestroy(Frame());
    }
};

}  // namespace

UserWord UiReauthScreenProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ReauthScreen>(msg, data, result);
}
