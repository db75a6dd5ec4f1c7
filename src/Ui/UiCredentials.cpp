#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlText.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/UiLogin.h"
#include "Ui/UiLook.h"
#include "Ui/UiWindow.h"

namespace {

enum Child : int32_t { kAccountTitle = 0, kAccount = 1, kRemember = 2, kPasswordTitle = 3, kPassword = 4 };
constexpr TextId kTextAccount = 171, kTextPassword = 172, kTextRemember = 89051;
constexpr uint32_t kAccountSize = 64, kPasswordSize = 404;  // with the terminator

// The account that the command line names, or the last one if it is to be remembered.
const char16_t* FirstAccount() {
    const char16_t* given = ParamGetString(kParamEmail);
    if (*given) return given;
    return PrefGetFlag(kPrefRememberAccount) ? PrefGetString(kPrefEmail) : u"";
}

class Credentials : public UiWindow {
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), 0, kFrTakesAll);
        AddTitle(kAccountTitle, kTextAccount, u"TxtAccount");
        m_account = AddBox(kAccount, 0, kAccountSize, u"EditAccount");
        AddTitle(kPasswordTitle, kTextPassword, u"TxtPassword");
        m_password = AddBox(kPassword, kCtlEditIsPassword, kPasswordSize, u"EditPassword");
        HFrame remember = FrameCreate(Frame(), kCtlBtnIsCheckBox, kRemember, UiCtlBtnProc,
                                      UserWord(TextEncodeId(kTextRemember)), u"BtnRemember");
        CtlBtnSetChecked(remember, PrefGetFlag(kPrefRememberAccount));
        CtlEditSetText(m_account, FirstAccount());
        FrameSetForm(Frame(), u"ActCtlLogin");
    }

    void OnEnable(bool isEnabled) override {
        for (Child child : {kAccount, kPassword, kRemember}) FrameEnable(FrameGetChild(Frame(), child), isEnabled);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kRemember) {
            if (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked)
                PrefSetFlag(kPrefRememberAccount, notify.code == kCtlBtnChecked);
        } else if ((notify.child == m_account || notify.child == m_password) && notify.code == kCtlEditChanged) {
            CtlNotify(Frame(), kUiCredentialsChanged);
        }
    }

    bool OnMessage(uint32_t code, void*, void* result) override {
        switch (code) {
            case UiCredentialsGet:
                UiCredentialsGet.Answer(result) = {CtlEditGetText(m_account), CtlEditGetText(m_password)};
                return true;
            case UiCredentialsClearPassword:
                CtlEditSetText(m_password, u"");
                CtlNotify(Frame(), kUiCredentialsChanged);
                return true;
            case UiCredentialsAreComplete:
                UiCredentialsAreComplete.Answer(result) =
                    CtlEditGetTextLength(m_account) && CtlEditGetTextLength(m_password);
                return true;
            case UiCredentialsFocus:
                FrameSetFocus(CtlEditGetTextLength(m_account) ? m_password : m_account);
                return true;
        }
        return false;
    }

    void AddTitle(Child child, TextId text, const char16_t* name) const {
        HFrame title = FrameCreate(Frame(), kCtlTextIsOneLine, child, CtlTextProc, UserWord(TextEncodeId(text)), name);
        FrameSetFont(title, kUiFontSmall);
        CtlTextSetColor(title, kUiQuietText);
    }
    HFrame AddBox(Child child, uint32_t style, uint32_t size, const char16_t* name) const {
        HFrame box = FrameCreate(Frame(), style, child, UiCtlEditFieldProc, 0, name);
        CtlEditSetMaxCount(box, size);
        return box;
    }

    HFrame m_account = 0, m_password = 0;
};

}  // namespace

UserWord UiCredentialsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Credentials>(msg, data, result);
}
