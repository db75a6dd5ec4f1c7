// Skills, weapons and effects in the game view, and the icons that its windows share.
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMission.h"
#include "Ui/Controls/Skill/GmCtlSkListContext.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmTipItem.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Skills/GmEffect.h"
#include "Ui/Game/Skills/GmSkills.h"

namespace {

uint32_t GetSkillBarStyle() {
    return kSkBarIsActive | kSkBarHasBackground | (MsCliGetInstanceType() == kInstanceTown ? kSkBarOpensDeck : 0u);
}
void ShowOwnSkills(HFrame bar) { SkBarSetAgent(bar, ChCliGetOwnAgentId()); }
void WatchOwnEffects(HFrame strip) { EffectsWatch(strip, ChCliGetOwnAgentId()); }
// Shows the skills and effects of the player's character again: it may have come back as another agent, or without its
// effects.
void OnOwnCharacter(PlayerNumber) {
    GmViewSend(kGmSkillBar, SkBarSetAgent, ChCliGetOwnAgentId());
    for (GmChild strip : {kGmSkillUpkeep, kGmEffects}) GmViewSend(strip, EffectsWatch, ChCliGetOwnAgentId());
}
// Maps that give skills also give equipment, so there are no weapon sets to choose from.
bool HasWeaponBar() { return MsCliGetInstanceType() != kInstanceField || !MsCliMapGivesSkills(); }

// Opens the deck builder at level 2, when the player gets the first points to spend.
void OpenDeckAtLevel2(uint32_t balance) {
    constexpr uint32_t kTrainingMap = 212;
    if (balance == kBalanceLevel && ChCliGetPointBalance(kBalanceLevel) == 2 && !(MsCliGetMapFlags() & kMapIsPvp) &&
        MsCliGetMapId() != kTrainingMap)
        GmViewOpenWindow(kGmDeckBuilder);
}

void OpenPlacement(const ChCliSkillToPlace& offer) {
    GmViewCloseNpcWindows();
    GmViewOpenWindow(kGmSkillPlace, &offer);
    GmViewBindNpcWindowsTo(offer.agent);
}

void OpenTome(const ItTomeOpened& opened) {
    const HFrame window = GmViewOpenWindow(kGmSkillTome, &opened);
    const CodedString name = ItCliItemComposeText(opened.tome);  // null until the tome's details arrive
    if (window && name) FrameSetTitle(window, name);
}

}  // namespace

extern const GmTopic kGmSkillTopic = {
    .hud =
        {
            // id, procedure, name, title, role, preference, options
            {kGmSkillBar, GmSkBarProc, u"SkillBar", 745, kGmPlaying, kGmPrefSkillBar,
             GmHudOptions{.getStyle = GetSkillBarStyle, .setUp = ShowOwnSkills}},
            {kGmSkillWarmup, GmSkWarmupProc, u"SkillWarmup", 747, kGmPlaying, kGmPrefSkillWarmup,
             GmHudOptions{.observerPreference = kGmPrefObserverSkillWarmup, .sortKey = 1}},
            {kGmSkillMonitor, GmSkTargetWarmupProc, u"SkillMonitor", 746, kGmAlways, kGmPrefSkillMonitor,
             GmHudOptions{.observerPreference = kGmPrefObserverSkillMonitor, .sortKey = 1}},
            {kGmSkillUpkeep, GmEffectProc, u"SkillUpkeep", 748, kGmPlaying, kGmPrefSkillUpkeep,
             GmHudOptions{.style = kEffectsFillRoom | kEffectsAreUpkeep, .setUp = WatchOwnEffects}},
            {kGmEffects, GmEffectProc, u"Effects", 737, kGmPlaying, kGmPrefEffects,
             GmHudOptions{.style = kEffectsFillRoom, .sortKey = -2, .setUp = WatchOwnEffects}},
            {kGmWeaponBar, GmWeaponBarProc, u"WeaponBar", 752, kGmPlaying, kGmPrefWeaponBar,
             GmHudOptions{.isWanted = HasWeaponBar}},
        },
    .windows =
        {
            // id, procedure, name, flags, kind, title, command, start menu entry, preference
            {kGmDeckBuilder, GmDeckBuilderProc, u"DeckBuilder", kGmSizable, kGmRemembered, kTextNone, kCmdDeckBuilder,
             kGmEntryDeckBuilder, kGmPrefDeckBuilder},
            {kGmSkillCapture, GmSkCaptureProc, u"DlgSkillCapture", kGmSizable, kGmPassing, 860},
            {kGmSkillPlace, GmSkChoosePlaceProc, u"DlgSkillPlace", kUiDlgHasClose},
            {kGmSkillTome, GmSkTomeProc, u"SkillTome", kGmSizable, kGmPassing, kTextNone, kCmdNone, kGmEntryNone,
             kGmPrefSkillTome},
        },
    .commands =
        {
            {{kCmdSkill, kSkillBarSlots},
             kGmPlaying,
             [](GmKey key) { GmSkUseSkillSlot(ChCliGetOwnAgentId(), key.index); }},
            {{kCmdWeaponSet, kWeaponSets},
             kGmPlaying,
             [](GmKey key) { GmViewSend(kGmWeaponBar, WeaponBarSelect, key.index); }},
            {kCmdDropBundle, kGmPlaying, [](GmKey) { ChCliDropBundle(); }},
            {kCmdNextWeaponSet, kGmPlaying,
             [](GmKey key) { GmViewSend(kGmWeaponBar, WeaponBarCycle, !key.CyclesBackward()); }},
        },
    .drops = {{kGmDragSkill, GmSkAnswerDropOffBar}},  // the skill's slot then empties itself
    .notices =
        {
            GmOn(kChCliOwnCharacterSet, OnOwnCharacter),
            GmOpensOn(kChCliOpenSkillCapture, kGmSkillCapture),
            GmOn(kChCliOpenSkillPlace, OpenPlacement),
            GmOn(kTomeOpened, OpenTome),
            GmOn(kGmToggleDeckBuilder, [](const AgentId& agent) { GmViewToggleWindow(kGmDeckBuilder, &agent); }),
            GmOn(kChCliBalanceChanged, OpenDeckAtLevel2),

            GmOn(kChCliAttribRemoved,
                 [](const ChCliAgentValue& removed) { GmSkListCtxSyncAttribute(removed.agent, removed.value); }),
            GmOn(kChCliAttribChanged,
                 [](const ChCliAttribChanged& change) {
                     GmSkListCtxSyncAttribute(change.agent, change.entry.attribute);
                 }),
            GmOn(kPartyHeroJoined,
                 [](const WithParty<PartyClient::Hero>& joined) { SkListCtxOnPlayerEvent(joined.entry); }),
        },
    .prepare =
        [] {
            UiIconOverlayListCreate();
            GmGiveItemImagesTips();
            SkListCtxSyncOwnAndHeroes();
        },
    .end = UiIconOverlayListRelease,
};
