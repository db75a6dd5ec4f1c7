#include "Ui/UiGameScreens.h"

#include "Base/rtl/Log.h"
#include "Client/Account/Friend.h"
#include "Engine/Controls/CtlImg.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsLocale.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Controls/DnStat.h"
#include "Ui/Creation/CharCreate.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Login/UiAccount.h"
#include "Ui/Login/UiAccountName.h"

namespace {

void StopPlaying() {
    FriendSetStatus(FriendStatus::kOffline);
    FrameBroadcast(kUiPlaying, false);
}

}  // namespace

UiState UiGameScreens::GetState() const {
    auto has = [this](Child child) { return Get(child) && !FrameIsDestroying(Get(child)); };
    if (has(kCreation)) return UiState::kCreation;
    if (has(kView)) return m_intent.leaves ? UiState::kLeaving : UiState::kGame;
    if (has(kLoading)) return UiState::kLoading;
    if (has(kAccount)) return UiState::kAccount;
    return has(kPregame) ? UiPregameGetState(Get(kPregame)) : UiState::kNothing;
}

void UiGameScreens::ClearForNewScreen(DnMode mode) {
    m_intent = {};
    FrameDestroyChildren(Frame());
    SetDownloadModeSoon(mode);
}

// Waits for two frames before it sets the download mode: a screen takes that long to request its files.
void UiGameScreens::SetDownloadModeSoon(DnMode mode) {
    m_downloadMode = mode;
    m_ticks = 0;
    FrameSubscribe(Frame(), kFrTick);
}
void UiGameScreens::OnTick(const FrUpdate&) {
    if (m_ticks++ == 0) return;
    FrameUnsubscribe(Frame(), kFrTick);
    DnSetMode(m_downloadMode);
    if (m_downloadMode == DnMode::kPreGame) DnStartBackground();
}

void UiGameScreens::OpenPregame(UiPregamePage page) {
    ClearForNewScreen(DnMode::kPreGame);
    DnStatSetTrackingEnabled(true);
    FrameCreate(Frame(), kFrFillsParent, kPregame, UiPregameProc, UserWord(page));
}
void UiGameScreens::ShowLogin() {
    OpenPregame(UiPregamePage::kLogin);
    FrameBroadcast(kUiLoginShown);
}
void UiGameScreens::ReturnToCharacters() {
    StopPlaying();
    OpenPregame(UiPregamePage::kCharacters);
}

void UiGameScreens::LogOut() {
    StopPlaying();
    UiSavePrefsAndLogOut();
    ShowLogin();
}

void UiGameScreens::ShowLoading(const MsConnecting& connecting) {
    DnStatSetTrackingEnabled(false);
    ClearForNewScreen(DnMode::kLoading);
    FrameCreate(Frame(), kFrFillsParent, kLoading, LdFrameProc, UserWord(&connecting));
}

// Opens the screen that creates an account. Players in China get the website instead.
void UiGameScreens::ShowNewAccount() const {
    constexpr uint32_t kChinaPage = 26;
    const bool isChina = UiTerritoryOf(InInstallGetTerritory()) != UiTerritory::kInternational &&
                         TextGetLanguage() == uint32_t(OsLanguage::kSimplifiedChinese);
    if (isChina)
        UiOpenWebLink(kChinaPage);
    else
        ShowOverScene(kNewAccount, ActCreateProc);
}
void UiGameScreens::ShowOverScene(Child child, FrameProc proc) const {
    if (Get(kPregame)) UiPregameSetPageShown(Get(kPregame), false);
    Open(child, kFrFillsParent, proc);
}

void UiGameScreens::ShowCreation() {
    DestroyChild(kWaitForCreation);
    if (!m_intent.creates) return;
    if (GetState() != UiState::kPlayMode) return LogPrintf(kLogProblem, "The game server begins a second creation");
    DnCancelAll();
    SetDownloadModeSoon(DnMode::kCreation);
    UiPregameBeginCreation(Get(kPregame));
    const CharCreateParam param = {m_intent.isForArena, Get(kPregame)};
    constexpr int32_t kInFrontOfScene = 1;
    FrameSetSortKey(Open(kCreation, kFrFillsParent, CharCreateProc, UserWord(&param)), kInFrontOfScene);
}

HFrame UiGameScreens::Open(Child child, uint32_t style, FrameProc proc, UserWord param) const {
    DestroyChild(child);
    return FrameCreate(Frame(), style, child, proc, param);
}
void UiGameScreens::ShowLostMapPicture() const {
    LdFrameShowArt(Open(kLostMap, kCtlImgCovers | kFrFillsParent, CtlImgProc), MsCliGetMapId());
}
void UiGameScreens::OfferReconnect(Child child, UiReconnectOffer offer) const {
    Open(child, kFrTopLevel, UiReconnectProc, UserWord(&offer));
}
void UiGameScreens::ShowMessage(Child child, TextId text) const {
    DestroyChild(child);
    UiMessageDialogCreate(Frame(), child, TextEncodeId(text));
}
void UiGameScreens::ShowError(Child child, const UiError& error) const {
    DestroyChild(child);
    UiErrorDialogCreate(Frame(), child, error);
}

void UiGameScreens::DisableAndOpenWaitDialog(Child child) const {
    Open(child, 0, DlgNetCancel);
    EnableScreens(false);
}
void UiGameScreens::EnableScreens(bool isEnabled) const {
    for (Child child : {kCreation, kPregame, kView})
        if (Get(child) && !FrameIsDestroying(Get(child))) FrameEnable(Get(child), isEnabled);
}
