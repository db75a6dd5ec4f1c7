// The start menu, the mission's status, hints and announcements.
#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Engine/Frame/FrContent.h"
#include "Ui/Controls/UiCredits.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Options/UiOptions.h"
#include "Ui/Widgets/UiFrameQueue.h"
#include "View/Cinematic/CiCli.h"
#include "View/Stage/AvNotices.h"

namespace {

constexpr uint32_t kShortcutCount = kGmEntryNone;  // there can be one for each entry of the start menu
constexpr UserWord kHintPriority = 2, kUnlockPriority = 1;
// Sort keys among the parts of the HUD, which have their own (GmHudOptions::sortKey).
constexpr int32_t kCreditsKey = -4, kFlashKey = 1, kCinematicKey = 5, kCompletionKey = 6;

bool s_hasIntroducedMatch;

GmStartMenuEntry EntryOf(const FrNotify& notify) { return GmStartMenuEntry(FrameValue(notify.data)); }
void Choose(const FrNotify& notify) { GmViewChooseEntry(EntryOf(notify)); }
void PlaceShortcut(const FrNotify& notify) {
    const auto [entry, position] = FrameData<GmStartMenuDrop>(notify.data);
    GmStartMenuIconPlace(entry, GmViewFrame(), GmNth(kGmShortcut, entry), position);
}
void RemoveShortcut(const FrNotify& notify) { GmStartMenuIconRemove(EntryOf(notify), GmViewFrame(), notify.childId); }

void CreateShortcuts() {
    for (uint32_t n = 0; n < kShortcutCount; ++n) {
        const auto entry = GmStartMenuEntry(n);
        const GmChild id = GmNth(kGmShortcut, n);
        if (GmStartMenuEntryVisible(entry) && GmStartMenuIconShown(entry))
            FrameShow(GmStartMenuIconCreate(entry, GmViewFrame(), id),
                      GmViewChildNotHiddenBy(id, kGmHiddenByCinematic));
    }
}

void IntroduceMatch() {
    if (!std::exchange(s_hasIntroducedMatch, true)) GmMatchCreate(GmViewFrame(), kGmMatchDisplay);
}

void Begin() {
    // Cinematics hide the start menu, like the rest of the HUD.
    const bool isInCinematic = !GmViewChildNotHiddenBy(kGmStartMenuBar, kGmHiddenByCinematic);
    s_hasIntroducedMatch = false;
    if (!isInCinematic) IntroduceMatch();
    const uint32_t style = kFrFillsParent | (isInCinematic ? kGmCinematicBeginsDark : 0);
    FrameSetSortKey(FrameCreate(GmViewFrame(), style, kGmCinematicEffects, GmCinematicEffectsProc), kCinematicKey);
    CreateShortcuts();
    // Adds this map to the recent ones in the help guide, which lists no missions.
    if (MsCliGetMapType() != kMapTypeMission) GmHelpGuideNoteMission(MsCliGetMapId(), MsCliGetInstanceType());
}

void AddMissionStatus(HFrame container) { UiPlacementContainerCreateChild(container, {0, 0, GmMissionStatusProc}); }

void ListPlaceable(UiPlaceableWindows& answer) {
    constexpr int32_t kFirstFreeId = 0x10000;
    answer = {GmViewFrame(), {}, kFirstFreeId};
    for (const GmHudElement& part : GmHudElementTable())
        answer.windows.push_back({part.id, part.preference, !part.isRequired, part.title});
}

void ShowHint(const ChCliHint& hint) {
    const auto id = int32_t(hint.key);
    if (GmViewChildNotHiddenBy(kGmHint, kGmHiddenByPlayer) && !GmViewSend(kGmHint, UiFrameQueueGetChild, id))
        GmViewSend(kGmHint, UiFrameQueueAdd, {0, id, GmHintProc, UserWord(&hint)});
}

void Announce(const GmUnlock& unlock) {
    if (!GmViewGet(kGmUnlockBlurb)) {
        GmViewAddChild(kGmUnlockBlurb, UiFrameQueueProc, kUiQueueEndsWhenEmpty, kUnlockPriority, u"UnlockBlurb");
        GmViewPlaceChildren(u"GmView-Popup");
    }
    GmViewSend(kGmUnlockBlurb, UiFrameQueueAdd, {0, 0, GmUnlockBlurbProc, UserWord(&unlock)});
}

GmNoticeHandler Celebrates(UiEventCode<ChCliCompletion> notice, GmCompletion::Kind kind) {
    return GmOn(notice, [kind](const ChCliCompletion& record) {
        if (!GmViewGet(kGmCompletion))
            FrameSetSortKey(GmViewAddChild(kGmCompletion, GmQuestCompleteProc, kFrFillsParent), kCompletionKey);
        GmViewSend(kGmCompletion, GmQuestCompleteShow, {kind, record});
    });
}

void Flash(const AvScreenFlash& flash) {
    const HFrame overlay = GmViewAddChild(kGmColorOverlay, GmOverlayProc, kFrFillsParent, flash.color);
    FrameSetSortKey(overlay, kFlashKey);
    FrameFade(overlay, kFrFadeDestroys | kFrFadeFromStart, 0.5f, 0, 0.25f);
}

void RollCredits(uint32_t chapter) {
    if (GmViewGet(kGmCredits)) return;
    const HFrame credits = GmViewAddChild(kGmCredits, CreditsProc, kFrFillsParent);
    FrameSetSortKey(credits, kCreditsKey);
    CreditsShowChapter(credits, chapter);
}

void OpenCreditsWindow() {
    constexpr uint32_t kLatestChapter = 5;
    if (GmViewGet(kGmCreditsWindow)) return;
    const HFrame window = GmViewAddChild(kGmCreditsWindow, CreditsProc, kFrTopLevel | kCreditsAreBrowsed);
    FrameHandlerPush(window, UiCtlDlgProc, kGmSizable);
    FrameSetMinSize(window, 300, 300);
    FrameSetRect(window, {362, 234}, {300, 300});  // in the middle of 1024 x 768
    CreditsShowChapter(window, kLatestChapter);
}

}  // namespace

extern const GmTopic kGmHudTopic = {
    .hud =
        {
            // id, procedure, name, title, role, preference, options
            {kGmStartMenuBar, GmStartMenuBarProc, u"StartMenuBar", 749, kGmAlways, kGmPrefStartMenuBar,
             GmHudOptions{.observerPreference = kGmPrefObserverStartMenuBar,
                          .style = kFrTopLevel,
                          .sortKey = 7,
                          .isRequired = true}},
            {kGmLevelProgress, GmLevelProgressProc, u"LevelProgress", 739, kGmPlaying, kGmPrefLevelProgress},
            {kGmMissionProgress, GmMissionProgressProc, u"MissionProgress", 742, kGmPlaying, kGmPrefMissionProgress},
            {kGmMissionStatus, UiPlacementContainerProc, u"MissionStatus", 59866, kGmAlways, kGmPrefMissionStatus,
             GmHudOptions{.observerPreference = kGmPrefObserverMissionStatus,
                          .sortKey = 4,
                          .isRequired = true,
                          .setUp = AddMissionStatus}},
            {kGmHint, UiFrameQueueProc, u"Hint", 741, kGmPlaying, kGmPrefHint,
             GmHudOptions{.createParam = kHintPriority}},
        },
    .windows =
        {
            // id, procedure, name, flags, kind, title, command, start menu entry, preference
            {kGmHelpGuide, GmHelpGuideProc, u"HelpGuide", kGmSizable, kGmRemembered, 69097, kCmdHelp, kGmEntryHelp,
             kGmPrefHelpGuide},
            {kGmSelectMission, GmSelectMissionProc, u"SelectMission", kGmSizable, kGmPassing, 836, kCmdNone,
             kGmEntryNone, kGmPrefSelectMission},
        },
    .children =
        {
            {kGmStartMenuBar, kGmMenuChosen, Choose},
            {kGmStartMenuBar, kGmMenuDropped, PlaceShortcut},
            {kGmShortcut, kGmMenuChosen, Choose, kShortcutCount},
            {kGmShortcut, kGmMenuDropped, PlaceShortcut, kShortcutCount},
            {kGmShortcut, kGmMenuRemoved, RemoveShortcut, kShortcutCount},
            {kGmLevelProgress, kGmLevelPointsWanted, [](const FrNotify&) { GmViewOpenWindow(kGmDeckBuilder); }},
            {kGmSelectMission, kGmMissionPicked,
             [](const FrNotify& notify) {
                 const auto [map, option] = FrameData<GmMissionPick>(notify.data);
                 constexpr uint32_t kServerFlag = 0;
                 PyCliEnterMission(map, option, kServerFlag);
             }},
        },
    .drops =
        {
            {kGmDragMenuEntry, [](const FrameDragMsg&) -> uint32_t { return kGmDropMenuEntry; }},
            {kGmDragShortcut, [](const FrameDragMsg&) -> uint32_t { return kGmDropShortcut; }},
        },
    .notices =
        {
            GmOpensOn(kGmOpenHelpGuide, kGmHelpGuide),
            GmOpensOn(kPartyMissionChoices, kGmSelectMission),
            GmOn(kUiQueryPlaceableWindows, ListPlaceable),
            GmOn(kGmEnterTournament, PyCliEnterTournamentBattle),
            GmOn(kCinematicEnded, IntroduceMatch),
            GmOn(kAvScreenFlash, Flash),
            GmOn(kMsShowCredits, RollCredits),
            GmOn(kUiBrowseCredits, OpenCreditsWindow),
            GmOn(kChCliHintShown, ShowHint),
            GmOn(kChCliHintEnded, [](uint32_t key) { GmViewSend(kGmHint, UiFrameQueueRemove, int32_t(key)); }),
            GmOn(kAccountHeroUnlocked,
                 [](const AcctHeroUnlocked& hero) {
                     Announce({GmUnlock::kHero, hero.hero, hero.modelFile, hero.geometryFile});
                 }),
            GmOn(
                kAccountUpgradeUnlocked,
                [](const AcctUpgradeUnlocked& upgrade) {
                    Announce({GmUnlock::kItem, 0, upgrade.imageFile, 0, upgrade.texts.name, upgrade.texts.description});
                }),
            GmOn(kAccountSkillUnlocked,
                 [](uint32_t skill) {
                     Announce({GmUnlock::kSkill, skill});
                 }),
            GmOn(kChCliMapUnlocked,
                 [](const ChCliMapUnlock& unlock) {
                     if (unlock.isAnnounced) Announce({GmUnlock::kMap, unlock.map});
                 }),
            Celebrates(kChCliQuestCompleted, GmCompletion::kQuest),
            Celebrates(kChCliChallengeCompleted, GmCompletion::kChallenge),
            Celebrates(kChCliMissionCompleted, GmCompletion::kMission),
            Celebrates(kChCliMissionGoalsReached, GmCompletion::kGoals),
            Celebrates(kChCliAreaCleared, GmCompletion::kArea),
        },
    .begin = Begin,
};
