#include <cstring>

#include "Base/rtl/Log.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Net/Client/GcLogin.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/UiDialogs.h"
#include "Ui/UiLogin.h"
#include "Ui/UiLook.h"
#include "Ui/UiWindow.h"

namespace {

enum Child : int32_t { kMessage = 0, kCredentials = 1, kLogin = 2, kWait = 10, kError = 11 };
constexpr TextId kTextLogin = 173, kTextWaiting = 342;
constexpr uint32_t kLongestPassword = 100;

// Nothing of a password stays behind in memory.
void Erase(std::u16string& secret) {
    for (volatile char16_t& c : secret) c = 0;
    secret.clear();
}

class LoginDialog : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) { *query.base = CtlDefGroupProc; }

private:
    void OnCreate(UserWord) override {
        FrameHandlerPush(Frame(), UiCtlDlgProc, 0);
        m_credentials = FrameCreate(Frame(), 0, kCredentials, UiCredentialsProc, 0, u"Login");
        m_message =
            FrameCreate(Frame(), kCtlTextIsCentered | kCtlTextIsMiddle, kMessage, CtlTextProc, 0, u"TxtMessage");
        CtlTextSetColor(m_message, kUiQuietText);
        m_login = AddButton(kLogin, uint32_t(kCtlBtnTakesEnter) | kFrDisabled, kTextLogin, u"BtnLogin");
        FrameSetForm(Frame(), u"ActDlgLogin");
        FrameSubscribe(Frame(), kFrPosted);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kCredentials && notify.code == kUiCredentialsChanged) UpdateButton();
        if (notify.childId == kLogin && notify.code == kCtlBtnActivated) LogIn();
        if (notify.childId == kWait && notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kLogin);
        if (notify.childId == kError && notify.code == kUiDialogClosed) TypeAgain();
    }

    bool OnMessage(uint32_t code, void*, void*) override {
        if (code != UiLoginDialogFocus) return false;
        UiCredentialsFocus(m_credentials);
        return true;
    }

    void OnPostedMessage(const FrPosted& posted) override {
        if (!m_isWaiting || GcPosted(posted.id) != GcPosted::kLogin || posted.size < sizeof(GcLoginResult)) return;
        GcLoginResult result;
        std::memcpy(&result, posted.data, sizeof result);
        OnResult(result);
    }

    void LogIn() {
        if (m_isWaiting) return;
        UiCredentials typed = UiCredentialsGet(m_credentials);
        GcSetVersionExtra(uint32_t(typed.password.size()));
        if (typed.password.size() > kLongestPassword) typed.password[kLongestPassword] = 0;
        SetWaiting(true);
        GcLoginStart({.account = typed.account.c_str(),
                      .password = typed.password.c_str(),
                      .character = ParamGetString(kParamCharacter)});
        Erase(typed.password);
    }

    void OnResult(GcLoginResult& result) {
        if (result.result) LogPrintf(2, "OnAccountLogin err=%u; wasPortal=%u", result.result, result.isFromPortal);
        constexpr uint32_t kFull = 8;
        if (result.result > kGcCancelled && result.isFromPortal && result.result != kFull) {
            GcLogout();
            return GcLoginFallback();
        }
        SetWaiting(false);
        UiCredentialsClearPassword(m_credentials);
        if (result.result == 0) {
            PrefSetString(kPrefEmail, PrefGetFlag(kPrefRememberAccount) ? result.account.text : u"");
            FrameNotifyParent(Frame(), kUiLoginDialogDone, &result);
            return;
        }
        if (result.result == kFull) GcLogout();
        if (result.result == kGcCancelled) return TypeAgain();
        FrameEnable(m_credentials, false);
        UiErrorDialogCreate(Frame(), kError, UiErrorOf(result));
    }
    void TypeAgain() const {
        FrameEnable(m_credentials, true);
        UiCredentialsFocus(m_credentials);
    }

    void SetWaiting(bool isWaiting) {
        m_isWaiting = isWaiting;
        FrameEnable(m_credentials, !isWaiting);
        if (isWaiting) {
            CtlTextSetText(m_message, TextEncodeId(kTextWaiting));
            FrameCreate(Frame(), 0, kWait, DlgNetCancel);
        } else {
            CtlTextSetBaseText(m_message, u"");
            DestroyChild(kWait);
        }
        UpdateButton();
    }
    void UpdateButton() const { FrameEnable(m_login, !m_isWaiting && UiCredentialsAreComplete(m_credentials)); }
    HFrame AddButton(Child child, uint32_t style, TextId text, const char16_t* name) const {
        HFrame button =
            FrameCreate(Frame(), style | kUiBtnHasFace, child, UiCtlBtnProc, UserWord(TextEncodeId(text)), name);
        FrameSetFont(button, kUiFontButton);
        return button;
    }

    HFrame m_credentials = 0, m_login = 0, m_message = 0;
    bool m_isWaiting = false;
};

}  // namespace

UserWord UiLoginDialogProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<LoginDialog>(msg, data, result);
}
