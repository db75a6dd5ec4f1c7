// Names, speech bubbles and floating texts over the agents' heads.
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMission.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Overhead/At.h"
#include "View/Agent/AvApi.h"

namespace {

// Notices that remove what floats over an agent.
constexpr UiEventCode<AgentId> kClearFloatingTexts{0x1000000E}, kClearFloatingNumbers{0x10000010},
    kClearFloatingMessages{0x10000012}, kClearSpeech{0x10000018};

constexpr uint32_t kIdsPerKind = kGmBubbles - kGmFloaters;  // a frame's id is its kind plus its agent
constexpr int32_t kBehindNames = -7;
constexpr uint32_t kChatBubbleMs = 3000;

// Returns the id of the frame of this kind over the agent's head.
GmChild Over(GmChild kind, AgentId agent) { return GmChild(kind + agent); }

// Adds a frame. An agent can have several of a kind, which then share an id.
template <class Record>
void Create(GmChild kind, AgentId agent, FrameProc proc, const Record& record) {
    if (!agent || agent >= kIdsPerKind) return;
    const HFrame frame = FrameCreate(GmViewFrame(), 0, Over(kind, agent), proc, UserWord(&record));
    if (kind != kGmNamePlates) FrameSetSortKey(frame, kBehindNames);
}

template <class Record>
void Replace(GmChild kind, AgentId agent, FrameProc proc, const Record& record) {
    if (agent >= kIdsPerKind) return;
    GmViewDestroy(Over(kind, agent));
    Create(kind, agent, proc, record);
}

template <class Record>
GmNoticeHandler FloatsOn(UiEventCode<Record> notice, FrameProc proc) {
    return GmOn(notice, [=](const Record& record) { Create(kGmFloaters, record.agent, proc, record); });
}

GmNoticeHandler DestroysOn(UiEventCode<AgentId> notice, GmChild kind) {
    return GmOn(notice, [=](AgentId agent) { GmViewDestroy(Over(kind, agent)); });
}

void ShowName(const AvNamePlate& plate) { Replace(kGmNamePlates, plate.agent, AtCreateName, plate); }

void ChangeName(const AvNamePlate& plate) {
    if (const HFrame frame = GmViewGet(Over(kGmNamePlates, plate.agent))) AtNameChange(frame, plate);
}

void ShowBubble(const AtSpeech& speech) { Replace(kGmBubbles, speech.agent, AtCreateMonolog, speech); }

void OnSpeech(const ChCliAgentText& speech) {
    if (!AvInCinematic()) ShowBubble({speech.agent, speech.text});
}

bool ShowsChat() {
    const bool isMatch = MsCliGetInstanceType() == kInstanceField && MsCliGetMapFlags() & kMapIsPvp;
    return !isMatch;
}

void OnAgentLine(const ChCliAgentLine& line) {
    if ((line.channel == kChatAllies || line.channel == kChatTeam) && !line.isShownElsewhere && ShowsChat())
        ShowBubble({line.sender, line.text, kChatBubbleMs});
}

void OnPlayerLine(const ChCliPlayerLine& line) {
    if ((line.channel == kChatAllies || line.channel == kChatNearby || line.channel == kChatTeam) && ShowsChat())
        ShowBubble({.agent = ChCliPlayerGetAgentId(line.sender),
                    .text = line.text,
                    .ms = kChatBubbleMs,
                    .cutsLongText = true});
}

// Only outposts have party markers. They share the instance type of towns, but not the map type.
bool MapShowsPartySizes() {
    const uint32_t type = MsCliGetMapType();
    return MsCliGetInstanceType() == kInstanceTown && MsCliGetMapRegionKind() != kRegionOfBeginners &&
           type != kMapTypeTown && type != kMapTypeInternational &&
           !(MsCliGetMapFlags() & (kMapHasNoPartyMarkers | kMapHasNoPartySearch));
}

void ShowPartySize(PlayerNumber player) {
    if (!player || player == MsCliGetPlayerNumber() || !MapShowsPartySizes()) return;
    constexpr GrArgb kWhite = 0xFFFFFFFF, kCyan = 0xFF00FFFF;
    const uint32_t partySize = ChCliPlayerGetGroupBlock(player).partySize;
    Replace(kGmPartyMarkers, ChCliPlayerGetAgentId(player), AtCreateParty,
            AtPartyMarker{player, partySize, partySize == 1 ? kWhite : kCyan});
}

void ShowPartySizeOver(AgentId agent) { ShowPartySize(AvGetAgentPlayerNumber(agent)); }

void ShowAllPartySizes() {
    for (AgentId agent : AvEnumAgents(kAvPlayers)) ShowPartySizeOver(agent);
}

}  // namespace

extern const GmTopic kGmOverheadTopic = {
    .notices =
        {
            GmOn(kAvNameShown, ShowName),
            GmOn(kAvNameChanged, ChangeName),
            DestroysOn(kAvNameHidden, kGmNamePlates),

            FloatsOn(kAvFloatingText, AtCreateFloat),
            FloatsOn(kAvFloatingNumber, AtCreateModelNumber),
            FloatsOn(kAvFloatingMessage, AtCreateModelText),
            // Each of these removes all three kinds, because their frames share an id.
            DestroysOn(kClearFloatingTexts, kGmFloaters),
            DestroysOn(kClearFloatingNumbers, kGmFloaters),
            DestroysOn(kClearFloatingMessages, kGmFloaters),

            GmOn(kChCliSpeechBubble, OnSpeech),
            GmOn(kChCliAgentLine, OnAgentLine),
            GmOn(kChCliPlayerLine, OnPlayerLine),
            DestroysOn(kClearSpeech, kGmBubbles),

            GmOn(kChCliAgentDressed, ShowPartySizeOver),  // also posted for each new character
            GmOn(kChCliPlayerGroupChanged, ShowPartySize),
            DestroysOn(kAvCharacterRemoved, kGmPartyMarkers),
        },
    .prepare = AtStartup,
    .begin = ShowAllPartySizes,
    .update = [](float) { AtUpdate(); },
    .end = AtShutdown,
};
