// The login screen: UiLoginFrameProc of UiLogin.h. It opens one dialog after another until the player is logged in.
#include "Const/ConstEula.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Platform/OsLocale.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t {
    kBar = 0,
    kHide = 1,
    kRating = 2,
    kRatingReason = 3,
    kMotd = 4,
    kOptions = 5,
    kMailSent = 6,
    kRatingText = 9,

    // The dialogs. Only one is visible at a time.
    kEula = 10,
    kLogin = 11,
    kMatrixCard = 12,
    kChangeEmail = 13,
    kUnconfirmedEmail = 14,
    kChooseAccount = 15,
    kOtherDevice = 16,

    kEmailChanged = 17,
    kLost = 18,
};
constexpr struct {
    FrameProc proc;
    const char16_t* name;
} kDialogs[] = {
    // from kEula on, in the order of the enum
    {UiEulaProc, u"Eula"},
    {UiLoginDialogProc, u"Login"},
    {UiMatrixCardProc, u"MatrixCard"},
    {UiChangeEmailProc, u"Rename"},
    {UiUnconfirmedEmailProc, u"ValidationError"},
    {UiChooseAccountProc, u"ChooseAccount"},
    {UiConfirmOnOtherDeviceProc, u"SecondaryAuth"},
};
constexpr TextId kTextMailSent = 338, kTextEmailChanged = 315, kTextOptions = 1345, kTextRating = 73187;

// Pictures that the player can't click on.
struct Picture {
    uint32_t file;
    ImgSize size;
    ImgRect part;
};
constexpr Picture kBarPicture = {164426, {256, 64}, {0, 0, 256, 64}};
constexpr Picture kRatingPicture = {106033, {256, 128}, {170, 0, 255, 128}},
                  kRatingReasonPicture = {106033, {256, 128}, {0, 0, 85, 128}};

void Draw(HFrame frame, const FrRect& rect, const Picture& picture) {
    const FileName name = FileIdToName(picture.file);
    FrameContentAddTexture(frame, rect, {name, picture.size}, picture.part, kFrLayerImage);
}

class PictureBox : public UiWindow {
    void OnCreate(UserWord picture) override { m_picture = reinterpret_cast<const Picture*>(picture); }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerImage)) Draw(Frame(), paint.Client(), *m_picture);
    }
    const Picture* m_picture = nullptr;
};

// The game's logo. Players who use either the game or their computer in Chinese see it in Chinese.
struct Logo {
    Picture picture;
    float rise;  // how far the logo's upper edge is above the screen's
};
const Logo& ChooseLogo() {
    static constexpr Logo kLatin = {{134737, {512, 128}, {0, 0, 512, 128}}, -18},
                          kTraditional = {{164309, {512, 256}, {0, 0, 512, 256}}, 0},
                          kSimplified = {{199311, {512, 256}, {0, 0, 512, 256}}, 26};
    const auto is = [](OsLanguage language) {
        return TextGetLanguage() == uint32_t(language) || OsLocaleLanguage() == language;
    };
    return is(OsLanguage::kTraditionalChinese)  ? kTraditional
           : is(OsLanguage::kSimplifiedChinese) ? kSimplified
                                                : kLatin;
}

class LoginFrame : public UiForm {
public:
    static void ChooseBaseAndStyle(FrBaseQuery&) {}

private:
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        FrameSetSortKey(AddPicture(kBar, kBarPicture, u"BottomBar"), -1);
        const HFrame hide = FrameCreate(Frame(), 0, kHide, UiHideUiWhenIdleCheckBoxProc, 0, u"HideUi");
        FrameHandlerPush(hide, UiCtlTipProc, 0);
        FrameHandlerPush(hide, UiCtlImageBorderProc, kUiBorderIsBright);
        CtlBtnSetChecked(hide, PrefGetFlag(kPrefAutoHideUi));
        FrameCreate(Frame(), 0, kMotd, UiMotdProc, 0, u"Motd");
        AddButton(kOptions, u"OptionsBtn", kTextOptions);
        Open(kLogin);
        for (uint32_t code : {kFrPosted, kFrLanguageChanged}) FrameSubscribe(Frame(), code);
        ShowRating(GcGetLoginServerRegion());
    }

    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerImage)) return;
        const auto& [picture, rise] = ChooseLogo();
        const float left = (paint.width - float(picture.size.width)) / 2, top = paint.height + rise;
        Draw(Frame(), {left, top - float(picture.size.height), left + float(picture.size.width), top}, picture);
    }
    void OnLanguageChanged(const FrLanguage&) override { FrameContentClear(Frame()); }

    // The login and the news fit side by side if the screen is at least kLeastWidth wide.
    void OnArrange(const FrArrange& area) override {
        constexpr float kLeastWidth = 960;
        const bool isNarrow = area.width < kLeastWidth;
        if (Assign(m_isNarrow, isNarrow)) Place();
    }
    void Place() const {
        FrameSetForm(Frame(), u"ActFrLogin");
        if (m_isNarrow) FrameSetForm(Frame(), u"ActFrLogin-Narrow");  // moves only the login and the news
    }

    void OnFocus(bool hasFocus) override {
        if (hasFocus) UiLoginDialogReturn(Get(kLogin));
    }
    // Clears the password, because the dialog isn't notified when the whole frame is hidden.
    void OnShow(bool isShown) override {
        if (!isShown) UiLoginDialogClearPassword(Get(kLogin));
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != UiLoginFrameLogIn) return false;
        UiLoginDialogLogIn(Get(kLogin), UiLoginFrameLogIn.Read(data));
        return true;
    }

    void OnChildNotify(const FrNotify& notify) override {
        switch (notify.childId) {
            case kHide:
                if (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked)
                    PrefSetFlag(kPrefAutoHideUi, notify.code == kCtlBtnChecked);
                break;
            case kOptions:
                if (notify.code == kCtlBtnActivated) FrameBroadcast(kUiToggleOptions);
                break;
            case kLogin: OnLogin(notify); break;
            case kEula:
            case kMatrixCard:
            case kChangeEmail:
            case kUnconfirmedEmail:
            case kChooseAccount:
            case kOtherDevice:
                if (notify.code == kUiLoginStepCancelled)
                    Cancel(notify.childId);
                else if (notify.code >= kFrFirstOwnNotify)
                    OnStep(notify);
                break;
            case kMailSent:
                if (notify.code == kUiDialogClosed) AskForLicence();
                break;
        }
    }

    void OnLogin(const FrNotify& notify) {
        switch (notify.code) {
            case kUiLoginDialogDone:
                m_result = FrameData<GcLoginResult>(notify.data);
                // Before the next steps, because the player can open the options during them.
                PrefsResetRemote();
                PrefLoadAccount(GcGetPreferences());
                DestroyChild(kOtherDevice);
                if (GcIsUnconfirmed(m_result.accountStatus))
                    Open(kUnconfirmedEmail, UserWord(m_result.account.text));
                else
                    AskForLicence();
                break;
            case kUiLoginDialogCreateAccount: CtlNotify(Frame(), kUiLoginFrameCreateAccount); break;
            case kUiLoginDialogChooseAccount: {
                const std::span<const char16_t* const> accounts = GcPortalGameAccounts();
                DestroyChild(kOtherDevice);
                Open(kChooseAccount, UserWord(&accounts));
                break;
            }
        }
    }

    // The remaining steps of the login, in their order. Each is skipped if it isn't needed.
    void AskForLicence() {
        const int32_t region = GcGetHomeRegion();
        const uint32_t version = ConstEulaGet(region).version;
        if (version && version != m_result.acceptedEulaVersion)
            Open(kEula, UserWord(region));
        else
            AskForCard();
    }
    void AskForCard() {
        if (m_result.needsMatrixCard)
            Open(kMatrixCard, UserWord(m_result.matrixCells));
        else
            Finish();
    }
    void Finish() {
        FrameEnable(Frame(), false);
        FrameNotifyParent(Frame(), kUiLoginFrameLoggedIn, &m_result);
    }

    void OnStep(const FrNotify& notify) {
        switch (notify.childId) {
            case kEula:
                GcSendEulaVersion(uint32_t(FrameValue(notify.data)));
                DestroyChild(kEula);
                return AskForCard();
            case kMatrixCard: DestroyChild(kMatrixCard); return Finish();
            case kChangeEmail: {
                const auto change = FrameData<GcAccountNameResult>(notify.data);
                UiLoginDialogClear(Get(kLogin));
                Cancel(kChangeEmail);  // the player has to log in again, with the new address
                UiMessageDialogCreate(
                    Frame(), kEmailChanged,
                    TextEncodeFormat(kTextEmailChanged, {{kStr1, change.oldName.text}, {kStr2, change.newName.text}}));
                return;
            }
            case kUnconfirmedEmail:
                DestroyChild(kUnconfirmedEmail);
                if (notify.code == kUiUnconfirmedEmailChange) return Open(kChangeEmail);
                if (notify.code == kUiUnconfirmedEmailSkipped) return AskForLicence();
                ShowLogin();  // behind the message; the login continues when that is closed
                UiMessageDialogCreate(Frame(), kMailSent,
                                      TextEncodeFormat(kTextMailSent, {{kStr1, m_result.account.text}}));
                return;
            case kChooseAccount: {
                const std::u16string account = static_cast<const char16_t*>(notify.data);
                DestroyChild(kChooseAccount);
                ShowLogin();
                UiLoginDialogWait(Get(kLogin));
                return GcPortalChooseAccount(account.c_str());
            }
        }
    }

    void Cancel(int32_t step) {
        const bool isLoggedIn = step != kChooseAccount && step != kOtherDevice;
        DestroyChild(step);
        if (isLoggedIn)
            UiSavePrefsAndLogOut();  // the player may just have changed an option
        else
            GcCancelPending(GcRequest::kLogin);
        ShowLogin();
    }

    void OnPostedMessage(const FrPosted& posted) override {
        int32_t region;
        if (UiReadPosted(posted, GcPosted::kLoginServerKnown, region)) ShowRating(region);
        if (GcPosted(posted.id) == GcPosted::kLoginState && !GcAuthLoggedIn()) OnLoggedOut();
    }
    // Cancels the open step if the player is logged out, because the step can't be completed any more.
    void OnLoggedOut() {
        for (Child step : {kEula, kMatrixCard, kChangeEmail, kUnconfirmedEmail, kMailSent}) {
            if (!Get(step)) continue;
            Cancel(step);
            UiErrorDialogCreate(Frame(), kLost, {GcPosted::kLoginState, kGcConnectionLost});
        }
    }

    // Korean law requires games to show their age rating. Until the login server is known, the computer's country
    // decides; Korea has the same number as a country and as a region.
    void ShowRating(int32_t region) {
        for (Child child : {kRating, kRatingReason, kRatingText}) DestroyChild(child);
        const int32_t decisive = region < 0 ? OsLocaleCountry() : region;
        if (decisive != kGcRegionKorea) return;
        AddPicture(kRating, kRatingPicture, u"RatingKorea");
        FrameHandlerPush(AddPicture(kRatingReason, kRatingReasonPicture, u"RatingKoreaReason"), UiCtlDlgProc,
                         kUiDlgIsNarrow);
        FrameSetFont(AddMarkup(kRatingText, u"RatingKoreaTxt", TextEncodeId(kTextRating)), kStyleList);
        Place();
    }

    void Open(Child child, UserWord param = 0) {
        if (child != kLogin) {
            FrameShow(Get(kLogin), false);
            FrameShow(Get(kMotd), false);
        }
        const auto& [proc, name] = kDialogs[child - kEula];
        HFrame dialog = FrameCreate(Frame(), 0, child, proc, param, name);
        FrameHandlerPush(dialog, UiCtlDlgProc, 0);
        Place();
        FrameSetFocus(dialog);
    }
    void ShowLogin() const {
        FrameShow(Get(kMotd), true);
        FrameShow(Get(kLogin), true);
        UiLoginDialogReturn(Get(kLogin));
    }

    HFrame AddPicture(Child child, const Picture& picture, const char16_t* name) const {
        return FrameIgnoreMouse(FrameCreate(Frame(), 0, child, UiWindowProc<PictureBox>, UserWord(&picture), name));
    }

    GcLoginResult m_result{};
    bool m_isNarrow = false;
};

}  // namespace

UserWord UiLoginFrameProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<LoginFrame>(msg, data, result);
}
