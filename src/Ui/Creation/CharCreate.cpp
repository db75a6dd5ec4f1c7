#include "Ui/Creation/CharCreate.h"

#include "Base/rtl/Log.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Settings/Pref.h"
#include "Ui/Characters/UiChOrder.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Creation/CrPages.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiSounds.h"
#include "Ui/Widgets/UiPagedScreen.h"

namespace {

enum Child : int32_t {
    kAppearance,
    kHeight,
    kCameraHelp,
    kChapter,
    kDoll,
    kItemColor,
    kName,
    kProfession,
    kSex,
    kSteps,
    kCancel,
    kCreate,
    kNext,
    kBack,
    kWait = 16,
    kRefusal,
    kPlayError,
};
constexpr TextId kTextCreate = 447;

class CameraHelp : public CrWindow {
    void Build() override {
        constexpr TextId kTextHelp = 438;
        FrameHandlerPush(Frame(), UiPanelProc, 0);
        AddMarkup(0, u"TxtHelp", TextEncodeId(kTextHelp));
        FrameSetForm(Frame(), u"CharCreate-CameraHelp");
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kMouse = {1080039, {128, 128}};
        const float middle = paint.height / 2;
        if (paint.Wants(kFrLayerImage))
            UiDrawPicture(Frame(), {-32, middle - 64, 96, middle + 64}, kMouse, kFrLayerImage);
    }
};

constexpr UiPageChild kChildren[] = {
    {kAppearance, u"Appearance", UiPageBits(kCrAppearance), CrAppearanceProc},
    {kHeight, u"BodyScale", UiPageBits(kCrBody), CrHeightProc},
    {kCameraHelp, u"CameraHelp", UiPageBits(kCrName), UiWindowProc<CameraHelp>},
    {kChapter, u"Chapter", UiPageBits(kCrChapter), CrChapterProc},
    {kDoll, u"Doll", UiPageRangeBits(kCrAppearance, kCrName), CrDollProc},
    {kItemColor, u"ItemColor", UiPageBits(kCrBody), CrItemColorProc},
    {.id = kName, .name = u"Name", .pages = UiPageBits(kCrName), .proc = CrNameProc, .takesFocus = true},
    {kProfession, u"Profession", UiPageBits(kCrProfession), CrProfessionProc},
    {kSex, u"Sex", UiPageBits(kCrSex), CrSexProc},
    {kSteps, u"State", kUiAllPages, CrStepsProc, kTextNone, 0, 1},
    {kCancel, u"StateCancel", UiPageBits(kCrChapter), nullptr, kTextBack, kCtlBtnTakesEscape, 2},
    {kCreate, u"StateCreate", UiPageBits(kCrName), nullptr, kTextCreate, kCtlBtnTakesEnter, 2},
    {kNext, u"StateNext", UiPageRangeBits(kCrChapter, kCrBody), nullptr, kTextNext, kCtlBtnTakesEnter, 2},
    {kBack, u"StatePrev", UiPageRangeBits(kCrProfession, kCrName), nullptr, kTextBack, kCtlBtnTakesEscape, 2},
};

class CharCreate : public UiPagedScreen {
public:
    CharCreate() : UiPagedScreen(kChildren, u"StateTitle") {}
    static void ChooseBaseAndStyle(FrBaseQuery&) {}

private:
    void OnCreate(UserWord param) override {
        const auto& [isForArena, pregame] = *reinterpret_cast<const CharCreateParam*>(param);
        FrameIgnoreMouse(Frame());
        UiIconOverlayListCreate();
        m_context.emplace(isForArena, pregame);
        // Prepares the character before the first page that shows it.
        FrameCreate(Frame(), kFrHidden, kDoll, CrDollProc, UserWord(&*m_context), u"Doll");
        Refresh();
        FrameSubscribe(Frame(), kFrUpdate);
        Listen(kCrPageChanged, &CharCreate::Refresh);
        Listen(kCrCanCreateChanged, &CharCreate::UpdateButton);
        Listen(kMsCharacterCreated, &CharCreate::OnMade);
        Listen(kMsCreationRefused, &CharCreate::OnRefused);
        Listen(kUiQueryCreationCancelled, [this](bool& answer) { answer = m_isCancelled; });
        Listen(kUiQueryNewCharacterEnters, [this](bool& answer) { answer = Get(kWait); });
    }
    void OnDestroy() override {
        FrameDestroyChildren(Frame());
        m_context.reset();
        UiIconOverlayListRelease();
        CpsShutdown();  // clears its cache, which has every look that was tried
    }
    void OnUpdate(const FrUpdate&) override { m_context->SendNextUnsentIfDue(); }

    void Refresh() {
        constexpr struct {
            const char16_t* form;
            TextId title;
        } kPages[] = {
            {u"CharCreate-StateChapterSelection", 362},
            {u"CharCreate-StateProfession", 364},
            {u"CharCreate-StateSex", 366},
            {u"CharCreate-StateAppearance", 360},
            {u"CharCreate-StateBody", 361},
            {u"CharCreate-StateName", 365},
        };
        static_assert(std::size(kPages) == kCrPages);
        const CrPage page = m_context->GetPage();
        ShowPage(page, kPages[page].form, kPages[page].title, UserWord(&*m_context));
        UpdateButton();
    }
    void UpdateButton() {
        if (Get(kCreate)) FrameEnable(Get(kCreate), m_isEditable && m_context->CanCreate());
    }
    void SetEditable(bool isEditable) {
        m_isEditable = isEditable;
        EnableChildren(isEditable);
        UpdateButton();
    }

    void OnChildNotify(const FrNotify& notify) override {
        switch (notify.childId) {
            case kChapter:
            case kProfession:
            case kSex:
                if (notify.code == kCrChoiceConfirmed) OnButton(kNext);
                return;
            case kCancel:
            case kCreate:
            case kNext:
            case kBack:
                if (notify.code == kCtlBtnActivated) OnButton(notify.childId);
                return;
            case kWait:
                if (notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kSelectCharacter);
                return;
            case kRefusal:
                if (notify.code == kUiDialogAgreed) OnButton(kCreate);  // once more
                if (notify.code == kUiDialogClosed) FrameSetFocusNowOrAfterModal(Get(kName));
                return;
            case kPlayError:
                if (notify.code == kUiDialogClosed || notify.code == kUiDialogAgreed)
                    CtlNotify(Frame(), kCharCreatePlayFailed);
                return;
        }
    }

    void OnButton(int32_t button) {
        UiPlaySound(kUiSoundClick);
        if (button == kCreate) return Request();
        if (button == kNext) return m_context->SetPage(CrPage(m_context->GetPage() + 1));
        if (button == kBack) return m_context->SetPage(CrPage(m_context->GetPage() - 1));
        m_isCancelled = true;
        SetEditable(false);
        CtlNotify(Frame(), kCharCreateCancelled);
    }

    void Request() {
        std::array<uint8_t, 8> looks = {};  // the server gets four more bytes, which stay 0
        const AppearanceWord word = m_context->GetAppearanceWord();
        std::memcpy(looks.data(), &word, sizeof word);
        m_name = CrNameGet(Get(kName));
        SetEditable(false);
        MsCliSendCreateName(m_name.c_str(), looks);
    }

    void OnRefused(const uint32_t& code) {
        if (m_context->IsCreated() || m_isCancelled) return;
        if (m_isEditable) return LogPrintf(kLogProblem, "The game server refuses a character that wasn't asked for");
        SetEditable(true);
        DestroyChild(kRefusal);
        // The server refuses characters for their names, as it refuses renames: the same error texts fit.
        UiErrorDialogCreate(Frame(), kRefusal, {GcPosted::kCharacterRenamed, code, m_name.c_str()});
    }

    // The server has created the character. It can't be played until the login server has selected it.
    void OnMade(const MsCharacterCreated& made) {
        if (m_context->IsCreated()) return;
        m_context->SetCreated();
        m_made = {{.summarySize = uint32_t(made.summary.size()), .id = made.id, .name = made.name}, made.map};
        std::ranges::copy(made.summary, m_made.character.summary.begin());
        UiChUpdateOrder(UiChGetUndeletedCharacters(), UiChGetSlotCount(),
                        {.after = m_made.character.name.text, .cardIfNew = UiPregameGetNewCard(m_context->Pregame())});
        PrefSetString(kPrefSecurityCharacterName, made.name);  // logins ask for the name of a character, too
        SetEditable(false);
        FrameCreate(Frame(), 0, kWait, DlgNetCancel);
        FrameBroadcast(kUiPlaying, false);  // clears the chat
        FrameSubscribe(Frame(), kFrPosted);
        GcSelectCharacter(made.name);
    }

    void OnPostedMessage(const FrPosted& posted) override {
        GcSelectResult selected;
        if (!UiReadPosted(posted, GcPosted::kCharacterSelected, selected)) return;
        CloseWaitDialog(kWait);
        if (!selected.result)
            CtlNotify(Frame(), kCharCreateDone, UserWord(&m_made));
        else if (selected.result == kGcCancelled)
            CtlNotify(Frame(), kCharCreatePlayFailed);
        else
            UiErrorDialogCreate(Frame(), kPlayError, UiErrorOf(selected));
    }

    std::optional<CrContext> m_context;
    bool m_isEditable = true;  // false while the server is asked, and once the player has left
    bool m_isCancelled = false;
    std::u16string m_name;  // the requested name
    CharCreated m_made = {};
};

}  // namespace

UserWord CharCreateProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<CharCreate>(msg, data, result);
}
