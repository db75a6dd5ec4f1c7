// The dialog in which the player logs in: UiLoginDialogProc of UiLogin.h.
#include "Base/rtl/Log.h"
#include "Client/Chat/Chat.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Sound/Sound.h"
#include "Net/Client/GcLogin.h"
#include "Net/Diag/Diag.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsLocale.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t {
    kCredentials = 1,
    kLogin = 2,
    kCreateAccount = 3,
    kTerritory = 4,
    kTerritoryLabel = 5,
    kForgot = 6,
    kSupport = 8,
    kTestNetwork = 9,
    kWait = 10,
    kMessage = 11,
};
constexpr TextId kTextLogin = 173, kTextCreateAccount = 174, kTextForgot = 177, kTextTestNetwork = 82770,
                 kTextTerritory = 47364, kTextInvalidAccountName = 1276;
constexpr TextId kTextTerritories[] = {47369, 47368, 47759};  // by UiTerritory

// The account and the character that were played last, or those that the command line names.
UiKnownNames GetKnownNames() {
    UiKnownNames known = {u"", u""};
    if (PrefGetFlag(kPrefRememberAccount))
        known = {PrefGetString(kPrefEmail), PrefGetString(kPrefSecurityCharacterName)};
    if (const char16_t* given = ParamGetString(kParamEmail); *given) known.account = given;
    if (const char16_t* given = ParamGetString(kParamCharacter); *given) known.character = given;
    return known;
}

class LoginDialog : public UiForm {
    void OnCreate(UserWord) override {
        const UiKnownNames known = GetKnownNames();
        m_credentials = FrameCreate(Frame(), 0, kCredentials, UiCredentialsProc, UserWord(&known), u"Login");
        AddLabel(kTerritoryLabel, u"TxtTerritory", kTextTerritory);
        FrameCreate(Frame(), kCtlTakesFocus, kTerritory, UiCtlDropListProc, 0, u"DrpTerritory");
        for (uint32_t i = 0; i < std::size(kTextTerritories); ++i)
            CtlDropListAddItem(Get(kTerritory), {TextEncodeId(kTextTerritories[i]), i});
        AddButton(kLogin, u"BtnLogin", kTextLogin, uint32_t(kCtlBtnTakesEnter) | kFrDisabled);
        AddLink(kCreateAccount, u"BtnCreate", kTextCreateAccount);
        AddLink(kForgot, u"BtnForgot", kTextForgot);
        AddLink(kTestNetwork, u"BtnNetDiag", kTextTestNetwork);
        constexpr uint32_t kSupportLink = 13;
        DressLink(FrameCreate(Frame(), 0, kSupport, UiCtlUrlProc, kSupportLink, u"UrlSupport"));
        for (Child link : {kCreateAccount, kForgot, kTestNetwork, kSupport})
            FrameHandlerPush(Get(link), UiArtMarker, 0);
        FrameSubscribe(Frame(), kFrLanguageChanged);
        ChooseTerritory();
    }

    void OnShow(bool isShown) override {
        if (!isShown) UiCredentialsClearPassword(m_credentials);
    }
    void OnLanguageChanged(const FrLanguage&) override { ChooseTerritory(); }

    void OnChildNotify(const FrNotify& notify) override {
        constexpr uint32_t kSupportPage = 17, kSoundFadeMs = 100;
        switch (notify.childId) {
            case kCredentials:
                if (notify.code == kUiCredentialsChanged) UpdateButton();
                break;
            case kLogin:
                if (notify.code == kCtlBtnActivated) LogIn(UiCredentialsGet(m_credentials));
                break;
            case kTerritory:
                if (notify.code == kCtlDropListChosen) SetTerritory(UiTerritory(FrameValue(notify.data)));
                break;
            case kWait:
                if (notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kLogin);
                break;
            case kMessage:
                if (notify.code == kUiDialogClosed || notify.code == kUiDialogAgreed) TypeAgain();
                break;
            case kCreateAccount:
                if (notify.code == kCtlTextBtnActivated) CtlNotify(Frame(), kUiLoginDialogCreateAccount);
                break;
            case kForgot:
                if (notify.code == kCtlTextBtnActivated) UiOpenWebLink(kSupportPage);
                break;
            case kTestNetwork:
                if (notify.code != kCtlTextBtnActivated) break;
                SndStopAll(kSoundFadeMs);  // the game stands still until DiagRun returns
                DiagRun(GrDeviceGetWindow(nullptr));
                break;
        }
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        switch (code) {
            case UiLoginDialogLogIn: LogIn(UiCredentials(*UiLoginDialogLogIn.Read(data))); return true;
            case UiLoginDialogClear: UiCredentialsClear(m_credentials); return true;
            case UiLoginDialogClearPassword: UiCredentialsClearPassword(m_credentials); return true;
            case UiLoginDialogReturn:
                if (!Get(kWait)) TakeInput();
                return true;
            case UiLoginDialogWait: SetWaiting(true); return true;
        }
        return false;
    }

    void OnPostedMessage(const FrPosted& posted) override {
        GcLoginResult result;
        if (UiReadPosted(posted, GcPosted::kLogin, result)) OnResult(result);
    }

    void LogIn(UiCredentials&& credentials) {
        const uint32_t flags =
            GcUsesPortal() ? kUiAccountNameIsShort | kUiAccountNameIsPortals : uint32_t(kUiAccountNameIsShort);
        const UiAccountNameCheck name = UiAccountNameTest(credentials.account, flags);
        if (name.fault != UiAccountNameFault::kNone) {
            CtlEditEraseSecret(credentials.password);
            FrameEnable(Frame(), false);
            UiMessageDialogCreate(Frame(), kMessage,
                                  TextEncodeFormat(kTextInvalidAccountName, {{kStr1, name.shown.c_str()}}));
            return;
        }
        SetWaiting(true);
        CtChatEditClear();  // forgets what was typed with the last account
        UiLogIn(std::move(credentials), ParamGetString(kParamCharacter));
    }

    void OnResult(GcLoginResult& result) {
        constexpr uint32_t kFull = 8;
        if (result.result)
            LogPrintf(kLogProblem, "OnAccountLogin err=%u; wasPortal=%u", result.result, result.isPortalError);
        if (result.result == kGcChooseAccount) {
            SetWaiting(false);
            CtlNotify(Frame(), kUiLoginDialogChooseAccount);
            return;
        }
        // If the portal refuses a login, tries the login server, which may know accounts that the portal doesn't. This
        // is pointless if the servers are full.
        const bool hasFailed = result.result > kGcCancelled;  // neither 0 (success) nor cancelled
        if (hasFailed && result.isPortalError && result.result != kFull) {
            LogPrintf(kLogProblem, "Portal login failure; trying Qm1 Auth err=%u", result.result);
            GcLogout();  // clears what the portal's login has left
            return GcLoginFallback();
        }
        SetWaiting(false);
        if (result.result == 0) {
            FrameSetFocus(0);  // otherwise the password would be highlighted while the dialog fades out
            const bool remembers = PrefGetFlag(kPrefRememberAccount);
            PrefSetString(kPrefEmail, remembers ? result.account : u"");
            PrefSetString(kPrefSecurityCharacterName, remembers ? result.typedCharacter : u"");
            // After a login with a different account, forgets the one from the command line.
            if (StrCmpIW(result.account, ParamGetString(kParamEmail))) ParamSetString(kParamEmail, u"");
            FrameNotifyParent(Frame(), kUiLoginDialogDone, &result);
            return;
        }
        if (result.result == kGcCancelled) return TypeAgain();
        if (result.result == kFull) GcLogout();
        UiErrorDialogCreate(Frame(), kMessage, UiErrorOf(result));
    }

    void TypeAgain() const {
        UiCredentialsClearPassword(m_credentials);
        TakeInput();
    }
    void TakeInput() const {
        FrameEnable(Frame(), true);
        UpdateButton();
        UiCredentialsFocus(m_credentials);
    }

    void SetWaiting(bool isWaiting) const {
        if (isWaiting)
            DisableAndOpenWaitDialog(kWait);
        else
            CloseWaitDialog(kWait);
    }
    void UpdateButton() const {  // while the dialog waits, the button stays disabled
        FrameEnable(Get(kLogin), FrameIsEnabled(Frame()) && UiCredentialsAreComplete(m_credentials));
    }

    // Shows the choice of services only if the game was installed in China, or is in Chinese. In Chinese, the first
    // service is preselected, and otherwise the login server's.
    void ChooseTerritory() const {
        const bool isInChinese = TextGetLanguage() == uint32_t(OsLanguage::kSimplifiedChinese);
        const UiTerritory territory = isInChinese ? UiTerritory::kChina1 : UiTerritoryOf(GcGetLoginServerRegion());
        CtlDropListFindValue(Get(kTerritory), uint32_t(territory));
        SetTerritory(territory);
        const bool hasChoice = isInChinese || UiTerritoryOf(InInstallGetTerritory()) != UiTerritory::kInternational;
        for (Child child : {kTerritory, kTerritoryLabel}) FrameShow(Get(child), hasChoice);
        FrameSetForm(Frame(), u"ActDlgLogin");
        if (hasChoice) FrameSetForm(Frame(), u"ActDlgLoginChina");  // moves the other controls to make room
    }
    void SetTerritory(UiTerritory territory) const { UiCredentialsSetTerritory(m_credentials, territory); }

    HFrame m_credentials = 0;
};

}  // namespace

void UiSavePrefsAndLogOut() {
    for (PrefScope scope : {PrefScope::kAccount, PrefScope::kCharacter}) PrefsSavePending(scope);
    GcLogout();
}

UserWord UiLoginDialogProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<LoginDialog>(msg, data, result);
}
