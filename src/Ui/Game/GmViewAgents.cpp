// The status of the player and of the target, and the windows for what NPCs say and offer.
#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmAgentStatus.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Looks/GmLooks.h"
#include "Ui/Widgets/UiFrameQueue.h"

namespace {

constexpr uint32_t kOwnBar = kGmStatusHasNumbers | kGmStatusIsThin;

void ShowOwnStatus() {
    for (GmChild bar : {kGmHealth, kGmEnergy}) GmViewSend(bar, GmAgentStatusSetAgent, ChCliGetOwnAgentId());
}

void UpdateNpcWindow(const ChCliDialogueSpeech& speech) {
    if (!speech.text || !*speech.text) return GmViewCloseWindow(kGmNpcWindow);
    GmViewCloseNpcWindows();
    GmViewOpenWindow(kGmNpcWindow, &speech);
    GmViewBindNpcWindowsTo(speech.agent);
}

// Shows a line of a dialogue. The second speaker's portrait is on the left, in the first queue. The first speaker's is
// on the right, in the second queue.
void ShowDialogueLine(const ChCliBlurb& line) {
    const GmChild queue = line.isSecondSpeaker ? kGmNpcDialogue1 : kGmNpcDialogue2;
    const bool hasPortraits = GmViewGet(queue) && GmViewChildNotHiddenBy(queue, kGmHiddenByPlayer);
    if (!hasPortraits)  // shows the line in the chat instead
        return FrameBroadcast(kChCliAgentLine, {kChatTeam, line.text, line.name, line.speaker});
    const uint32_t style = line.isSecondSpeaker ? 0 : kGmDialogueFacesLeft;
    GmViewSend(queue, UiFrameQueueAdd, {style, int32_t(line.speaker), GmDialogueLineProc, UserWord(&line)});
}

void AddNoticeList(HFrame queue) { UiFrameQueueAdd(queue, {0, 0, GmServerNoticesProc}); }

void MonitorAnimation(const GmAnimRow& row) {
    if (GmViewGet(kGmAnimMonitor)) return;
    GmAnimShow(GmViewAddChild(kGmAnimMonitor, GmAnimProc, kFrTopLevel, 0, u"AnimMonitor"), row);
    GmViewPlaceChildrenByAllForms();
}

}  // namespace

extern const GmTopic kGmAgentTopic = {
    .hud =
        {
            // id, procedure, name, title, role, preference, options
            {kGmEnergy, GmAgentStatusProc, u"StatEnergy", 738, kGmPlaying, kGmPrefEnergy,
             GmHudOptions{.style = kOwnBar | kGmStatusHasEnergy, .sortKey = 1}},
            {kGmHealth, GmAgentStatusProc, u"StatHealth", 740, kGmPlaying, kGmPrefHealth,
             GmHudOptions{.style = kOwnBar | kGmStatusHasHealth, .sortKey = 1}},
            {kGmTarget, GmTargetProc, u"Target", 750, kGmAlways, kGmPrefTarget,
             GmHudOptions{.observerPreference = kGmPrefObserverTarget}},
            {kGmDamageMonitor, GmDmgMonitorProc, u"DamageMonitor", 51742, kGmAlways, kGmPrefDamageMonitor,
             GmHudOptions{.observerPreference = kGmPrefObserverDamageMonitor, .sortKey = 1}},
            // The queues' creation parameter is their priority.
            {kGmNpcDialogue1, UiFrameQueueProc, u"NpcDialogue1", 731, kGmPlaying, kGmPrefNpcDialogue1,
             GmHudOptions{.createParam = 3}},
            {kGmNpcDialogue2, UiFrameQueueProc, u"NpcDialogue2", 732, kGmPlaying, kGmPrefNpcDialogue2,
             GmHudOptions{.createParam = 3}},
            {kGmBlurb, UiFrameQueueProc, u"Blurb", 733, kGmAlways, kGmPrefBlurb, GmHudOptions{.setUp = AddNoticeList}},
        },
    .windows =
        {
            // id, procedure, name, flags, kind, title, command, start menu entry, preference
            {kGmHairStyle, GmHairStyleProc, u"HairStyle", kGmFixed, kGmPassing, 84433, kCmdNone, kGmEntryNone,
             kGmPrefHairStyle},
            {kGmMercenaries, GmMercenaryRosterProc, u"MercenaryRoster", kGmFixed, kGmPassing, 93655},
            {kGmNpcWindow, GmConversationProc, u"NPCInteract", kUiDlgHasClose},
        },
    .notices =
        {
            GmOn(kChCliOwnCharacterSet, ShowOwnStatus),
            GmOn(kChCliDialogueSpeech, UpdateNpcWindow),
            GmOn(kChCliBlurb, ShowDialogueLine),
            GmOn(kGmAnimStarted, MonitorAnimation),
            GmOpensOn(kChCliOpenHairStyles, kGmHairStyle),
            GmOpensOn(kGmOpenHairStyles, kGmHairStyle),
            GmOpensOn(kChCliOpenMercenaries, kGmMercenaries),
        },
    .begin = ShowOwnStatus,
};
