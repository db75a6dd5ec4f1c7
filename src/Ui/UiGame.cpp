// Follows the player from the login into a map and back out, and decides which screen to show.
#include "Base/rtl/Log.h"
#include "Client/Account/Friend.h"
#include "Client/Char/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Map/Map.h"
#include "Platform/EdReport.h"
#include "Platform/Install/InInstall.h"
#include "Settings/Pref.h"
#include "Ui/Characters/UiChSummary.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Controls/DnStat.h"
#include "Ui/Controls/Skill/GmCtlTextureCache.h"
#include "Ui/Controls/UiDistrictCounts.h"
#include "Ui/Creation/CharCreate.h"
#include "Ui/Game/GmView.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Login/UiAccount.h"
#include "Ui/UiContext.h"
#include "Ui/UiGameScreens.h"
#include "Ui/UiTravel.h"
#include "Ui/UiWorld.h"
#include "View/Cinematic/CiCli.h"
#include "View/Stage/AvManager.h"
#include "View/Stage/AvNotices.h"

namespace {

constexpr TextId kTextAccountLacksGame = 1260;
constexpr TextId kTextWasLost = 47342, kTextNoAnswer = 47343, kTextWasPlaying = 47344, kTextNoWayBack = 47358;

bool Ask(UiEventCode<void, bool> question) {
    bool answer = false;
    FrameBroadcast(question, answer);
    return answer;
}

void UiSetAccountName(const char16_t* name) {
    MsCliSetAccountName(name);
    EdSetReplyAddress(name);
}

class Game : public UiGameScreens {
    void OnCreate(UserWord) override {
        FriendApiStart();
        MsCliStart();
        EdCheck(!MapIsLoaded());
        SkImageCacheAddRef();
        ListenToServers();
        ListenToWindows();
        UiSetAccountName(UiContextGet().options.email);
        ShowLogin();
        LogInUnattended();
    }

    void OnDestroy() override {
        FrameDestroyChildren(Frame());
        LeaveMap();
        MsCliStop();
        FriendApiStop();
        SkImageCacheRelease();
    }

    void ListenToServers() {
        Listen(kMsConnecting, [this](const MsConnecting& connecting) {
            m_isLeavingMap = MapIsLoaded();
            if (!m_intent.creates) ShowLoading(connecting);  // the character creation needs no map
        });
        Listen(kMsTravelEnded, &Game::OnTravelEnded);
        Listen(kMsGameLost, &Game::OnGameLost);
        Listen(kMsMapLoad, &Game::OnMapLoad);
        Listen(kMsCreationReady, &Game::ShowCreation);
        Listen(kChCliGameCanBeShown, &Game::ShowView);
        // Observers have no character to wait for. Their view opens when the camera has a place to look at.
        Listen(kAvMapMarkerFollowed, [this] {
            if (!Get(kView)) ShowView();
        });
        Listen(kCinematicBegan, [this](bool hasScript) {
            m_cinematicHasScript = hasScript;
            if (BeginsInCinematic()) FinishLoading();
        });
        Listen(kCinematicEnded, &Game::OnCinematicEnded);
        Listen(kMsCharacterSummaryRequested, [](const MsCharacterSummaryRequest& request) {
            UiWorldUpdateAndSendSummary(request.map, request.serverValue);
        });
        Listen(kMsSkillImagesArrived, SkImageCachePreload);
        Listen(kMsMessageBox, &Game::ShowServerMessage);
        Listen(kPartyBattleFailed, &Game::AskWhetherToTravel);  // the warning for Travel
    }

    void ListenToWindows() {
        using Request = UiTravelRequest;
        constexpr uint32_t kArenas = 549;
        Listen(kUiQueryState, [this](UiState& state) { state = GetState(); });
        Listen(kUiDisconnect, MsCliCancelConnect);
        Listen(kUiLeaveGame, &Game::OnLeave);
        Listen(kUiEnterUnattended, [this] {
            UiSetAccountName(UiContextGet().options.email);
            MsCliSetCharacterName(UiContextGet().options.email);  // the character's name isn't known
            EnterWorld({}, FriendStatus::kOnline);
        });
        Listen(kUiTravelToArenas, [this] { Travel({.map = kArenas}, kAsksFirst); });
        Listen(kUiTravelHome, [this] { Travel({.kind = Request::kHome}, kAsksFirst); });
        Listen(kUiTravelToHall,
               [this](const GcId& key) { Travel({.kind = Request::kToHall, .guild = key}, kAsksFirst); });
        Listen(kUiTravelToDistrict, [this](const UiDistrictChoice& to) {
            Travel({Request::kToMap, to.map, to.region, to.language, to.number}, kAsksFirst);
        });
        Listen(kUiTravelBack, [this] {
            if (MsCliGetLastMapId() != kMapNone) Travel({.map = MsCliGetLastMapId()}, kAtOnce);
        });
    }

    // Logs in with the account from the command line. This is only done at the start: players who log out want to stay
    // out.
    void LogInUnattended() const {
        StartupOptionsBlock& options = UiContextGet().options;
        UiCredentials credentials = {options.email, options.password, options.characterName};
        std::ranges::fill(options.password, 0);
        if (!credentials.account.empty() && !credentials.password.empty() && !credentials.character.empty())
            UiPregameLogIn(Get(kPregame), &credentials);
        CtlEditEraseSecret(credentials.password);
    }

    void OnMapLoad(const MsMapLoad& load, bool& isLoaded) {
        DestroyChild(kView);  // still open if the server loads a second map
        UiWorldUnload();
        FrameUnsubscribe(Frame(), kFrTick);  // drops a pending SetDownloadModeSoon, since UiWorldLoad sets its own mode
        m_connectFlags = load.flags;
        m_isLeavingMap = false;
        const bool isExpected = Get(kLoading);  // kMsConnecting has announced a journey to a map
        isLoaded = isExpected && UiWorldLoad(load);
    }

    bool BeginsInCinematic() const { return m_connectFlags & kGmViewBeginsInCinematic; }
    void FinishLoading() const {
        if (Get(kLoading)) LdFrameFinish(Get(kLoading));
    }

    // If a cinematic ends before there is a view, the loading screen stays until the view can show the map.
    void OnCinematicEnded() {
        if (BeginsInCinematic() && Get(kView)) FinishLoading();
        m_connectFlags &= ~uint32_t(kGmViewBeginsInCinematic);
    }

    void ShowView() {
        if (Get(kView) || !MapIsLoaded() || m_isLeavingMap)
            return LogPrintf(kLogProblem, "The game server begins a game that can't be shown now");
        // Closes all screens and dialogs except the loading screen, which fades out.
        for (int32_t child = kNewAccount; child <= kLostMessage; ++child) DestroyChild(child);
        if (!BeginsInCinematic() && !Get(kLoading)) {
            const uint32_t intents = (m_intent.creates ? 1 : 0) | (m_intent.isForArena ? 2 : 0) |
                                     (m_intent.logsOut ? 4 : 0) | (m_intent.leaves ? 8 : 0);
            LogPrintf(kLogProblem,
                      "UI_MSG_AGENT_INIT_REPORTING was received while there was no load screen. (s_flags = %u) "
                      "(s_missionConnectFlags = %u)",
                      intents, m_connectFlags);
        }
        UiContextResetIfOtherCharacter(MsCliGetCharacterKey());
        FrameSetSortKey(FrameCreate(Frame(), kFrFillsParent, kView, GmViewProc, m_connectFlags), -1);
        // Tells the view about a running cinematic, since it has missed the notice.
        if (AvInCinematic()) FrameBroadcast(kCinematicBegan, m_cinematicHasScript);
        if (!BeginsInCinematic()) FinishLoading();
        DnStatSetTrackingEnabled(true);
        UiRememberDistrict();
    }

    void ShowServerMessage(const CodedString& text) {
        if (text) UiDialogDelayKeys(UiAsk(Frame(), kServerMessage, text, kDlgMsgHasOk | kDlgMsgHasIcon0));
    }

    void AskWhetherToTravel(const PartyError& doubt) {
        if (doubt.text)
            UiDialogDelayKeys(UiAsk(Frame(), kTravelQuestion, doubt.text, kDlgMsgHasYesNo | kDlgMsgHasIcon0));
    }

    // Notifications from the children.

    void OnChildNotify(const FrNotify& notify) override {
        switch (notify.childId) {
            case kPregame: return OnPregame(notify);
            case kCreation: return OnCreation(notify);
            case kNewAccount:
            case kAccount:
                if (notify.code == kActClosed) OnAccountClosed();
                return;
            case kWaitForCreation:
            case kWaitForTravel: return OnWait(Child(notify.childId), notify.code);
            case kReconnect:
            case kReconnectAfterLogin:
                if (notify.code == kUiReconnectYes || notify.code == kUiReconnectNo)
                    OnReconnectAnswer(Child(notify.childId), notify.code == kUiReconnectYes);
                return;
            case kTravelQuestion:
                if (notify.code == kDlgMsgYes) Travel(m_lastRequest, kAtOnce);
                if (notify.code == kDlgMsgNo) FrameBroadcast(kUiConnectCancelled);
                return;
            case kWayOut:
                if (notify.code == kUiDialogClosed) LogOut();
                if (notify.code == kUiDialogAgreed) ReturnToCharacters();
                return;
            case kTravelError:
                if (notify.code == kUiDialogAgreed) {
                    DisableAndOpenWaitDialog(kWaitForTravel);
                    MsCliRetryRequest();
                } else if (notify.code == kUiDialogClosed) {
                    LogOut();
                    FrameBroadcast(kUiConnectCancelled);  // ends the attempt to connect, too
                }
                return;
        }
    }

    void OnPregame(const FrNotify& notify) {
        switch (notify.code) {
            case kUiPregameCreateAccount: return ShowNewAccount();
            case kUiPregameEditAccount: return ShowOverScene(kAccount, ActChangeProc);
            case kUiPregameLoggedIn: return OnLoggedIn(FrameData<GcLoginResult>(notify.data));
            case kUiPregamePlay: {
                const UiPlayRequest play = FrameData<UiPlayRequest>(notify.data);
                return Play(play.character, play.status);
            }
            case kUiPregameCreate:
                DisableAndOpenWaitDialog(kWaitForCreation);
                m_intent.creates = true;
                m_intent.isForArena = notify.data;
                return MsCliRequestReturn(m_intent.isForArena);
        }
    }

    void OnCreation(const FrNotify& notify) {
        if (notify.code == kCharCreatePlayFailed) LogOut();
        if (notify.code == kCharCreateCancelled) {
            m_intent = {};
            UiEndConnection();
        }
        if (notify.code == kCharCreateDone) {
            const CharCreated made = FrameData<CharCreated>(notify.data);
            // Adds the character to the account's list, even if it never arrives in the world.
            GcUpdateCharacterData(made.character.name, made.character.id,
                                  std::span(made.character.summary).first(made.character.summarySize));
            Play(made.character, FriendStatus::kOnline, made.map);
        }
    }

    void OnWait(Child child, uint32_t code) {
        if (code == kFrNotifyDestroyed) EnableScreens(true);
        if (code != kDlgMsgCancel) return;
        m_intent.creates = m_intent.isForArena = false;
        MsCliCancelTravel();
        DestroyChild(child);
        // Returns to the character selection if the player would be stuck: the loading screen has no buttons, and if
        // the map was lost meanwhile, there is no screen at all.
        const UiState state = GetState();
        if (state == UiState::kLoading || state == UiState::kNothing) ReturnToCharacters();
        if (child == kWaitForCreation)
            UiEndConnection();
        else
            FrameBroadcast(kUiConnectCancelled);
        LeaveFinishedCreation();
    }

    // If a new character doesn't get into the world, returns to the character selection, which has a card for it. The
    // creation screen has no usable button left, and its game server may have disconnected already.
    void LeaveFinishedCreation() {
        if (Get(kCreation)) ReturnToCharacters();
    }

    static void StartPlaying(FriendStatus status) {
        FrameBroadcast(kUiPlaying, true);
        FriendSetStatus(status);
    }

    void OnReconnectAnswer(Child child, bool isWanted) {
        DestroyChild(child);
        if (isWanted) {
            // After a lost connection, the character still counts as playing.
            if (child == kReconnectAfterLogin) StartPlaying(FriendStatus::kOnline);
            if (MsCliReconnect()) return;
        } else {
            MsCliDeleteReconnectRecord();
        }
        if (child == kReconnect) LogOut();
        if (isWanted) ShowMessage(kLostMessage, kTextNoWayBack);
    }

    void OnAccountClosed() {
        if (Get(kPregame))
            UiPregameSetPageShown(Get(kPregame), true);
        else
            LogOut();
    }

    void OnLoggedIn(const GcLoginResult login) {
        m_intent = {};  // forgets that the previous player wanted to leave
        UiContextSetSession(login.accountId);
        GuCliReset();
        UiSetAccountName(login.account);
        UiPregameShowCharacters(Get(kPregame));
        const bool hasFeatures = login.bitsA || login.bitsB;
        if (const int32_t region = GcGetHomeRegion(); region >= 0) {
            InInstallSetTerritory(uint32_t(region));
            PrefSetValue(kPrefTerritory, uint32_t(region));
        } else if (!hasFeatures) {
            ShowOverScene(kAccount, ActChangeProc);  // the account has no game yet, so the player has to add one
        }
        CheckLanguage();
        if (MsCliReconnectRecordMatches(login.characterId)) {
            // If the player declines, the record is deleted. That only works for the current character.
            MsCliSetCharacterKey(login.characterId);
            OfferReconnect(kReconnectAfterLogin, {kTextWasPlaying});
        }
        if (PrefGetFlag(kPrefOfferConciseText)) Open(kSkillTextsQuestion, 0, UiAskShortSkillTextsProc);
    }

    // Resets the text language if it isn't available to the account, because not every region has every language.
    void CheckLanguage() const {
        constexpr TextId kTextNotHere = 1382;
        const uint32_t language = UiLanguageGet(UiLanguageKind::kText);
        UiLanguageRefusal reason;
        if (UiLanguageCheckAvailable(language, UiLanguageKind::kText, &reason)) return;
        UiLanguageResetDefaults();
        // A child of the root frame, so that the message stays when the screen changes.
        if (reason == kUiLanguageOnlyForChina)
            UiMessageDialogCreate(FrameGetParent(Frame()), kUiRootLanguage,
                                  TextEncodeFormat(kTextNotHere, {{kCoded1, TextEncodeId(LangGetNameId(language))}}));
    }

    // Travelling to maps and back.

    void Play(const GcCharacterInfo& character, FriendStatus status, std::optional<uint32_t> map = {}) {
        MsCliSetCharacterKey(character.id);
        MsCliSetCharacterName(character.name);
        EnterWorld(UiChSummaryRead(character), status, map);
    }
    void EnterWorld(const std::optional<UiChSummary>& summary, FriendStatus status, std::optional<uint32_t> map = {}) {
        StartPlaying(status);
        Travel(map ? UiTravelDropUnreachableMap({.map = *map}) : UiTravelForCharacter(summary), kAtOnce);
    }

    // If `asksFirst` is true, the game server may first warn of what the party would lose.
    static constexpr bool kAsksFirst = true, kAtOnce = false;
    void Travel(const UiTravelRequest request, bool asksFirst) {
        if (Get(kPregame)) FrameKillAllTimers(Get(kPregame));  // its music doesn't begin any more
        m_intent.creates = m_intent.isForArena = false;
        m_lastRequest = request;
        if (!UiTravelNeedsLoginServer()) return UiTravelWithParty(request, asksFirst);
        DisableAndOpenWaitDialog(kWaitForTravel);
        UiTravelByLoginServer(request);
    }

    void OnTravelEnded(const MsTravelEnded& end) {
        constexpr uint32_t kServerIsGone = 187, kLacksGame = 106, kLacksChapter = 116;
        DestroyChild(kWaitForTravel);
        if (end.result == 0) return;  // kWaitForCreation stays until the creation opens
        DestroyChild(kWaitForCreation);
        const bool wasCreating = std::exchange(m_intent.creates, false);
        if ((end.result == kGcUnreachable || end.result == kServerIsGone) && !wasCreating && CanReconnect())
            return OfferReconnect(kReconnect, {.text = kTextNoAnswer, .mustWait = true});
        const SocketAddress lastGame = MsCliGetReconnectAddress();
        MsCliDeleteReconnectRecord();
        if (end.result == kGcCancelled) {
            if (!Get(kPregame)) LogOut();
        } else if (end.result == kLacksGame || end.result == kLacksChapter) {
            LeaveFinishedCreation();
            ShowOverScene(kAccount, ActChangeProc);
            ShowMessage(kAccountMessage, kTextAccountLacksGame);
        } else {
            m_intent.creates = wasCreating;  // keeps the player's intention for another attempt
            ShowError(kTravelError, {.request = GcPosted::kTicket,
                                     .code = end.result,
                                     .server = end.address,
                                     .lastGame = lastGame,
                                     .isReturning = end.value != 0});
        }
    }

    static bool CanReconnect() { return MsCliReconnectRecordMatches(MsCliGetCharacterKey()); }

    void OnLeave(const UiLeaveGame& leave) {
        if (!leave.isWanted) return;
        m_intent.leaves = true;
        m_intent.logsOut = !leave.toCharacters;
        MsCliCancelTravel();  // the game server may just have sent the player to another map
        const bool isPageOpen = Get(kPregame) && !Get(kCreation);
        if (isPageOpen) {
            // The pregame screen returns to the login by itself. Only the boxes over it have to close.
            for (Child box : {kWaitForCreation, kWaitForTravel}) DestroyChild(box);
        } else if (!MsCliHasJoinedGame()) {
            LogOut();  // no kMsGameLost will follow
        }
    }

    void LeaveMap() {
        const bool isCreatingCharacter = m_intent.creates || Get(kCreation);  // then there is no character yet
        if (!isCreatingCharacter) UiWorldUpdateAndSendSummary(kMapNone, 0);
        UiWorldUnload();
    }

    void OnGameLost(const uint32_t& reason) {
        DestroyChild(kView);
        SkImageCacheTrim();
        UiDistrictCountsPurge();
        LeaveMap();
        const bool isOnTheWay = Ask(kUiQueryNewCharacterEnters) || (MsCliIsTravelPending() && !m_intent.leaves);
        if (isOnTheWay) return;  // the next game server opens the next screen
        if (Ask(kUiQueryCreationCancelled)) {
            DestroyChild(kCreation);
            UiPregameEndCreation(Get(kPregame));
            SetDownloadModeSoon(DnMode::kPreGame);
        } else if (reason == kGcConnectionLost && CanReconnect()) {
            ShowLostMapPicture();
            return OfferReconnect(kReconnect, {kTextWasLost});
        } else if (m_intent.creates || m_intent.logsOut) {
            // Also logs out if the character creation hasn't opened yet.
            LogOut();
        } else if (!Get(kPregame) || Get(kCreation)) {  // otherwise, a page before the game is still open
            ReturnToCharacters();
        }
        const bool isError = reason != 0 && reason != kGcCancelled;
        if (isError) ShowError(kLostMessage, {GcPosted::kGameLost, reason});
    }

    uint32_t m_connectFlags = 0;  // from the MsMapLoad of the current map
    // True from kMsConnecting until the next map loads, if there is an old one. Its server may still send messages,
    // which mustn't open the view.
    bool m_isLeavingMap = false;
    bool m_cinematicHasScript = false;
    UiTravelRequest m_lastRequest;
};

}  // namespace

UserWord UiGameProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Game>(msg, data, result); }
