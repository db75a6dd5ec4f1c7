// The screens for creating and changing an account: ActCreateProc and ActChangeProc of UiAccount.h.
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Login/UiAccount.h"
#include "Ui/Widgets/UiInterfaceState.h"
#include "Ui/Widgets/UiPagedScreen.h"

namespace {

constexpr TextId kTextOk = 31, kTextCreate = 447;
constexpr int32_t kNoPage = UiInterfaceState::kNone;

class AccountScreen : public UiPagedScreen {
protected:
    enum SharedChild : int32_t { kCancel = 70, kBack, kNext, kSubmit, kWait, kError, kMessage };
    AccountScreen(std::span<const UiPageChild> children, uint32_t pageCount)
        : UiPagedScreen(children, u"TopBarText"), m_pages(pageCount) {}

    virtual void Show() = 0;  // opens the current page
    virtual void Submit() = 0;
    virtual void GoNext() {
        m_pages.GoNext();
        Show();
    }
    virtual void Close() {
        EnableChildren(false);
        FrameFadeOutAndDestroy(Frame(), 0.25f);
        CtlNotify(Frame(), kActClosed);
    }

    void SetNext(int32_t page) {
        m_pages.SetNext(page);
        UpdateButtons();
    }
    virtual void UpdateButtons() const {
        for (SharedChild button : {kNext, kSubmit})
            if (Get(button)) FrameEnable(Get(button), m_pages.GetNext() != kNoPage);
    }

    // Like DisableAndOpenWaitDialog, but disables the screen's children, not the screen.
    void BeginWait() const {
        EnableChildren(false);
        FrameCreate(Frame(), 0, kWait, DlgNetCancel);
        FrameSubscribe(Frame(), kFrPosted);
    }
    void Resume() const {
        EnableChildren(true);
        UpdateButtons();
    }
    void Fail(const UiError& error) const {
        if (error.code == kGcCancelled)
            Resume();
        else
            UiErrorDialogCreate(Frame(), kError, error);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kError && (notify.code == kUiDialogClosed || notify.code == kUiDialogAgreed))
            return Resume();
        if (notify.childId == kMessage && notify.code == kUiDialogClosed) return Close();
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kCancel) Close();
        if (notify.childId == kNext) GoNext();
        if (notify.childId == kSubmit) Submit();
        if (notify.childId == kBack) {
            m_pages.GoBack();
            Show();
        }
    }

    UiInterfaceState m_pages;
};

// Creating an account.

class Welcome : public UiForm {
    enum Child : int32_t { kHeading = 0, kNewAccount = 1, kBorder = 2 };

    void OnCreate(UserWord) override {
        constexpr TextId kTextHeading = 160, kTextNewAccount = 162;
        FrameHandlerPush(Frame(), ActPanelProc, 0);
        AddTitle(kHeading, u"Header", kTextHeading);
        FrameCreate(Frame(), 0, kBorder, ActBorderProc, 0, u"BorderCreate");
        // The only choice. The player has to check it to go on.
        AddButton(kNewAccount, u"BtnCreate", kTextNewAccount, kCtlBtnIsRadio);
        FrameSetForm(Frame(), u"ActCreate-CreateLogin");
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kLogo = {134737, {512, 128}};
        constexpr float kWidth = 384, kHeight = 96, kAbove = 59;  // kAbove: the space above the logo
        const float left = (paint.width - kWidth) / 2, top = paint.height - kAbove;
        if (paint.Wants(kFrLayerImage))
            UiDrawPicture(Frame(), {left, top - kHeight, left + kWidth, top}, kLogo, kFrLayerImage);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlBtnChecked) CtlNotify(Frame(), kActPageComplete);
    }
};

class Create : public AccountScreen {
    // kDone is never shown. As the next page, it enables the button that submits the account.
    enum Page : int32_t { kWelcomePage, kAddressPage, kEmailPage, kDone, kPages };
    enum Child : int32_t { kAddress, kEmail, kWelcome };
    static constexpr UiPageChild kChildren[] = {
        {.id = kAddress,
         .name = u"Address",
         .pages = UiPageBits(kAddressPage),
         .proc = ActAddressPageProc,
         .takesFocus = true},
        {.id = kEmail, .name = u"Email", .pages = UiPageBits(kEmailPage), .proc = ActEmailPageProc, .takesFocus = true},
        {.id = kWelcome,
         .name = u"Login",
         .pages = UiPageBits(kWelcomePage),
         .proc = UiWindowProc<Welcome>,
         .takesFocus = true},
        {kCancel, u"BtnCancel", UiPageBits(kWelcomePage), nullptr, kTextCancel, kCtlBtnTakesEscape},
        {kBack, u"BtnPrev", UiPageBits(kAddressPage, kEmailPage), nullptr, kTextBack, kCtlBtnTakesEscape},
        {kNext, u"BtnNext", UiPageBits(kWelcomePage, kAddressPage), nullptr, kTextNext, kCtlBtnTakesEnter},
        {kSubmit, u"BtnCreate", UiPageBits(kEmailPage), nullptr, kTextCreate, kCtlBtnTakesEnter},
    };

public:
    Create() : AccountScreen(kChildren, kPages) {}

private:
    void OnCreate(UserWord) override {
        m_pages.SetCurrent(kWelcomePage);
        Show();
    }
    void Show() override {
        constexpr TextId kTextWelcome = 78, kTextAddress = 75, kTextLogin = 76;
        const int32_t page = m_pages.GetCurrent();
        ShowPage(uint32_t(page), u"ActCreate-Base",
                 page == kWelcomePage   ? kTextWelcome
                 : page == kAddressPage ? kTextAddress
                                        : kTextLogin);
        UpdateButtons();
    }

    void OnChildNotify(const FrNotify& notify) override {
        int32_t next = kNoPage;
        switch (notify.childId) {
            case kWelcome: next = kAddressPage; break;
            case kAddress: next = kEmailPage; break;
            case kEmail: next = kDone; break;
            default: return AccountScreen::OnChildNotify(notify);
        }
        if (notify.code == kActPageIncomplete) SetNext(kNoPage);
        if (notify.code == kActPageComplete) SetNext(next);
    }

    void Submit() override {
        UiCredentials credentials = ActEmailPageGet(Get(kEmail));
        m_account = credentials.account;
        BeginWait();
        GcCreateAccount(credentials.account.c_str(), credentials.password.c_str());
        CtlEditEraseSecret(credentials.password);
    }
    void OnPostedMessage(const FrPosted& posted) override {
        constexpr TextId kTextCreated = 298;
        GcResult created;
        if (!UiReadPosted(posted, GcPosted::kAccountCreated, created)) return;
        CloseWaitDialog(kWait);
        if (created.result)
            return Fail({.request = GcPosted::kAccountCreated,
                         .code = created.result,
                         .subject = m_account.c_str(),
                         .lastGame = MsCliGetReconnectAddress()});
        UiMessageDialogCreate(Frame(), kMessage, TextEncodeId(kTextCreated));
        GcSubmitAddress(ActAddressPageGet(Get(kAddress)));
    }
    void Close() override {
        GcLogout();  // a new account doesn't stay logged in
        AccountScreen::Close();
    }

    std::u16string m_account;
};

// Changing an account. Except for resetting the password, this is done on the website.

UserWord NoteProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlTextProc);
    if (msg.code == kFrCreate) FrameSetFont(msg.frame, kStyleLabel);
    if (msg.code == kFrCreated) FrameHandlerPush(msg.frame, ActPanelProc, kActPanelPale);
    return FrameDefaultProc(msg, data, result);
}

class Change : public AccountScreen {
    // kWebPage is never shown. As the next page, it enables the buttons: GoNext opens the website.
    enum Page : int32_t { kWebPage, kResetPage, kMenu, kCoinMenu, kLinkedCoinMenu, kPortalMenu, kPages };
    enum Child : int32_t { kResetNote, kMenuNote, kChangeName, kChangePassword, kChangeAddress, kPortalNote, kBorder };
    static constexpr uint32_t kMenus = UiPageRangeBits(kMenu, kPortalMenu);
    static constexpr UiPageChild kChildren[] = {
        {kResetNote, u"PasswordReset", UiPageBits(kResetPage), NoteProc, 97913, kCtlTextIsCentered | kCtlTextIsMiddle},
        {kMenuNote, u"TypeExplainText", kMenus, NoteProc, 136, kCtlTextIsCentered, -1},
        {kBorder, u"Border", kMenus, ActBorderProc},
        {kChangeName, u"TypeAccountNameBtn", UiPageBits(kMenu), nullptr, 137, kCtlBtnIsRadio},
        {kChangePassword, u"TypePasswordBtn", kMenus, nullptr, 140, kCtlBtnIsRadio},
        {kChangeAddress, u"TypeAddressBtn", kMenus, nullptr, 138, kCtlBtnIsRadio},
        {kPortalNote, u"VelmorExplain", kMenus, CtlTextMlProc, 41047, 0, 1},
        {kCancel, u"BtnCancel", kUiAllPages, nullptr, kTextCancel, kCtlBtnTakesEscape},
        {kNext, u"BtnNext", kMenus, nullptr, kTextNext, kCtlBtnTakesEnter},
        {kSubmit, u"BtnReset", UiPageBits(kResetPage), nullptr, kTextOk, kCtlBtnTakesEnter},
    };

public:
    Change() : AccountScreen(kChildren, kPages) {}

private:
    // Opens the password reset, or the menu for this kind of account.
    void OnCreate(UserWord) override {
        // The publisher's coin and portal accounts have menus of their own.
        constexpr uint32_t kLinkedCoin1 = 4, kLinkedCoin2 = 13, kPortal = 8, kCoin = 9;
        const uint32_t kind = GcGetAccountKind();
        m_pages.SetCurrent(FrameGetStyle(Frame(), kActShowsPasswordReset) ? kResetPage
                           : kind == kLinkedCoin1 || kind == kLinkedCoin2 ? kLinkedCoinMenu
                           : kind == kPortal                              ? kPortalMenu
                           : kind == kCoin                                ? kCoinMenu
                                                                          : kMenu);
        if (m_pages.GetCurrent() == kResetPage) m_pages.SetNext(kWebPage);
        Show();
    }
    void Show() override {
        const int32_t page = m_pages.GetCurrent();
        const auto [form, title] = page == kResetPage        ? std::pair(u"ActEdit-Base", 339u)
                                   : page == kCoinMenu       ? std::pair(u"ActEdit-TypeDKCoin", 151u)
                                   : page == kLinkedCoinMenu ? std::pair(u"ActEdit-TypeDKCoin", 150u)
                                   : page == kPortalMenu     ? std::pair(u"ActEdit-TypeVelmor", 153u)
                                                             : std::pair(u"ActEdit-TypeDefault", 149u);
        ShowPage(uint32_t(page), form, title);
        UpdateButtons();
    }
    void GoNext() override {
        constexpr uint32_t kSupportPage = 17;
        UiOpenWebLink(kSupportPage);
    }

    void OnChildNotify(const FrNotify& notify) override {
        constexpr uint32_t kPortalPage = 34;
        const bool isChoice = notify.childId >= kChangeName && notify.childId <= kChangeAddress;
        if (isChoice && notify.code == kCtlBtnChecked) SetNext(kWebPage);
        if (notify.childId == kPortalNote && notify.code == kCtlTextMlLinkActivated) UiOpenWebLink(kPortalPage);
        if (notify.childId == kWait && notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kResetPassword);
        AccountScreen::OnChildNotify(notify);
    }

    void Submit() override {
        char16_t account[kUiAccountNameSize];
        GcGetLoginName(account, std::size(account));
        BeginWait();
        const std::u16string lowerCase = UiAccountNameTest(account, kUiAccountNameIsShort).shown;
        GcResetPassword(lowerCase.c_str());
    }
    void OnPostedMessage(const FrPosted& posted) override {
        constexpr TextId kTextMailSent = 341;
        constexpr uint32_t kOnlyOnTheWeb = 84;
        GcPasswordResetResult reset;
        if (!UiReadPosted(posted, GcPosted::kPasswordReset, reset)) return;
        CloseWaitDialog(kWait);
        if (reset.result == 0)
            UiMessageDialogCreate(Frame(), kMessage, TextEncodeFormat(kTextMailSent, {{kStr1, reset.account.text}}));
        else if (reset.result == kOnlyOnTheWeb) {
            Resume();
            GoNext();
        } else
            Fail({GcPosted::kPasswordReset, reset.result, reset.account});
    }
};

}  // namespace

UserWord ActCreateProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Create>(msg, data, result);
}
UserWord ActChangeProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Change>(msg, data, result);
}
