// The boxes for the account, the password and the character's name: UiCredentialsProc of UiLogin.h.
#include "Client/Account/Friend.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t {
    kAccountLabel = 0,
    kAccount = 1,
    kRemember = 2,
    kPasswordLabel = 3,
    kPassword = 4,
    kCharacterLabel = 5,
    kCharacterHelp = 6,
    kCharacter = 7,
};
constexpr TextId kTextAccount = 171, kTextPassword = 172, kTextCharacter = 89049, kTextCharacterHelp = 89050,
                 kTextRemember = 89051;
// The box takes longer passwords than the 100 letters that count: UiLogIn cuts the rest, but reports the full length.
constexpr uint32_t kPasswordSize = 404, kLongestPassword = 100;
constexpr uint32_t kCharacterSize = 20;  // like kPasswordSize, includes the terminator
constexpr uint32_t kCharacterStyle =
    kCtlEditLetters | kCtlEditDigits | kCtlEditCapitalizes | kCtlEditComposes | kCtlEditSingleBlanks;

// Keeps a box disabled, also when the dialog around it is enabled again.
UserWord LockedBoxProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrEnabledChanged || !data) return FrameDefaultProc(msg, data, result);
    FrameEnable(msg.frame, false);
    return 0;
}
void Lock(HFrame box) {
    FrameHandlerPush(box, LockedBoxProc, 0);
    FrameEnable(box, false);
}

class Credentials : public UiForm {
public:
    // Not a group of its own, so that Tab leads on to the controls around it.
    static void ChooseBaseAndStyle(FrBaseQuery&) {}

private:
    void OnCreate(UserWord param) override {
        const auto& known = *reinterpret_cast<const UiKnownNames*>(param);
        FrameIgnoreMouse(Frame());
        AddLabel(kAccountLabel, u"TxtAccount", kTextAccount);
        m_account = FrameCreate(Frame(), 0, kAccount, UiAccountNameBoxProc, 0, u"EditAccount");
        AddLabel(kPasswordLabel, u"TxtPassword", kTextPassword);
        m_password = AddEditBox(kPassword, u"EditPassword", kPasswordSize, kCtlEditIsPassword);
        AddLabel(kCharacterLabel, u"TxtSecurityTitle", kTextCharacter);
        m_character = AddEditBox(kCharacter, u"EditSecurity", kCharacterSize, kCharacterStyle);
        // These labels are larger than those of other forms.
        for (Child label : {kAccountLabel, kPasswordLabel, kCharacterLabel}) FrameSetFont(Get(label), kStyleLabel);
        const HFrame help = AddMarkup(kCharacterHelp, u"TxtSecurityDesc", TextEncodeId(kTextCharacterHelp));
        CtlTextMlSetColor(help, kUiQuietText);
        if (!FrameGetStyle(Frame(), kUiCantRemember)) AddRemember();

        if (known.account) CtlEditSetText(m_account, known.account);
        if (known.character) CtlEditSetText(m_character, known.character);
        if (FrameGetStyle(Frame(), kUiAccountIsFixed)) Lock(m_account);
        if (FrameGetStyle(Frame(), kUiCharacterIsFixed)) Lock(m_character);
        FrameSetForm(Frame(), u"ActCtlLogin");
    }

    void OnChildNotify(const FrNotify& notify) override {
        constexpr uint32_t kSafeLoginPage = 15;
        switch (notify.childId) {
            case kAccount:
            case kPassword:
            case kCharacter:
                if (notify.code == kCtlEditChanged) CtlNotify(Frame(), kUiCredentialsChanged);
                break;
            case kRemember:
                if (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked)
                    PrefSetFlag(kPrefRememberAccount, notify.code == kCtlBtnChecked);
                break;
            case kCharacterHelp:
                if (notify.code == kCtlTextMlLinkActivated) UiOpenWebLink(kSafeLoginPage);
                break;
        }
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case UiCredentialsGet:
                UiCredentialsGet.Answer(result) = {UiAccountNameBoxGet(m_account), CtlEditGetText(m_password),
                                                   CtlEditGetText(m_character)};
                return true;
            case UiCredentialsClear: CtlEditSetText(m_account, u""); [[fallthrough]];
            case UiCredentialsClearPassword:
                CtlEditSetText(m_password, u"");
                CtlNotify(Frame(), kUiCredentialsChanged);
                return true;
            case UiCredentialsAreComplete:
                UiCredentialsAreComplete.Answer(result) =
                    CtlEditGetTextLength(m_account) && CtlEditGetTextLength(m_password);
                return true;
            case UiCredentialsFocusAccount:
                FrameSetFocus(FrameGetStyle(Frame(), kUiAccountIsFixed) ? m_password : m_account);
                return true;
            case UiCredentialsFocus:
                FrameSetFocus(CtlEditGetTextLength(m_account) ? m_password : m_account);
                return true;
            case UiCredentialsSetTerritory:
                UiAccountNameBoxSetTerritory(m_account, UiCredentialsSetTerritory.Read(data));
                return true;
        }
        return false;
    }

    void AddRemember() const {
        HFrame remember = FrameCreate(Frame(), kCtlBtnIsCheckBox, kRemember, UiCtlBtnProc,
                                      UserWord(TextEncodeId(kTextRemember)), u"BtnRemember");
        CtlBtnSetChecked(remember, PrefGetFlag(kPrefRememberAccount));
    }

    HFrame m_account = 0, m_password = 0, m_character = 0;
};

// Puts the boxes on a page with a tab, so that another way to log in can be added.
class CredentialsPages : public UiWindow {
    static constexpr int32_t kPages = 0, kOnlyPage = 0;  // the ids of the pages' frame, and of the page in it

    void OnCreate(UserWord known) override {
        constexpr TextId kTextTab = 89218;
        constexpr uint32_t kPageStyles = kUiAccountIsFixed | kUiCharacterIsFixed | kUiCantRemember;
        const HFrame pages = FrameCreate(Frame(), kFrFillsParent | kFrSizesParent | uint32_t(kCtlPageHidesSingleTab),
                                         kPages, UiCtlPageProc);
        m_page = CtlPageAddPage(pages, {TextEncodeId(kTextTab), FrameGetStyle(Frame(), kPageStyles), kOnlyPage,
                                        UiWindowProc<Credentials>, known});
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code < UiCredentialsGet || code > UiCredentialsSetTerritory) return false;
        FrameSend(m_page, code, data, result);
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlPageNotified) CtlNotify(Frame(), FrameData<CtlPageNotice>(notify.data).code);
    }

    HFrame m_page = 0;
};

}  // namespace

void UiLogIn(UiCredentials&& credentials, const char16_t* characterToSelect) {
    std::u16string& password = credentials.password;
    GcSetPasswordLength(uint32_t(password.size()));
    if (password.size() > kLongestPassword) password.resize(kLongestPassword);
    FriendListReset();  // the server sends the list again
    GcLoginStart({.account = credentials.account.c_str(),
                  .password = password.c_str(),
                  .character = characterToSelect,
                  .typedCharacter = credentials.character.c_str()});
    CtlEditEraseSecret(password);
}

UserWord UiCredentialsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<CredentialsPages>(msg, data, result);
}
