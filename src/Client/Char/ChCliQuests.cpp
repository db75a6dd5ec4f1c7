// The quest log, and the rewards for completing things.
#include <utility>

#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;

// Both stand for no current quest, and nothing tells them apart: the quest is gone, or the player wants to follow none.
constexpr uint32_t kQuestGone = 0, kNoQuestWanted = 0xFFFFFFFF;
constexpr uint32_t kMissionGoals = 0x3;  // the bits for the goal and the bonus
constexpr uint32_t kBestRating = 3;

ChCliQuest* Logged(uint32_t id, const char* handler = __builtin_FUNCTION()) {
    ChCliQuest* quest = ServiceFind(ChCliMap().quests, id);
    return GameMsgRequire(quest, handler) ? quest : nullptr;
}

bool FitsInQuestLog(uint32_t id, const char* handler = __builtin_FUNCTION()) {
    return GameMsgRequire(HasRoomFor(ChCliMap().quests, id), handler);
}

void Describe(const ChCliQuestMarker& marker, CodedString name, CodedString description, CodedString thirdText,
              uint32_t challengeMap) {
    ChCliQuest& quest = ChCliMap().quests[marker.id];
    static_cast<ChCliQuestMarker&>(quest) = marker;
    quest.name = name;
    quest.description = description;
    quest.thirdText = thirdText;
    quest.challengeMap = challengeMap;
}

void OnQuestToFollow(uint32_t id, Vec2 point, uint32_t plane, uint32_t map, uint32_t flags, CodedString name,
                     CodedString description, CodedString thirdText, uint32_t challengeMap) {
    if (!FitsInQuestLog(id)) return;
    const ChCliQuest* known = ChCliGetQuestEntry(id);
    const uint32_t keptFlags = known ? known->flags : flags;
    const AgLocation marker = AgLocationAt(point, plane);
    Describe({id, marker, map, keptFlags}, name, description, thirdText, challengeMap);
    ChCliMap().currentQuest = id;
    FrameBroadcast(kChCliQuestAdded, {id, marker, map, flags});  // windows get the message's flags
}

void OnQuest(uint32_t id, uint32_t flags, CodedString name, CodedString description, CodedString thirdText,
             uint32_t challengeMap) {
    // Details only arrive with OnDetails. OnQuestToFollow accepts the flag all the same.
    if (!GameMsgRequire(!(flags & kQuestHasDetails)) || !FitsInQuestLog(id)) return;
    const ChCliQuestMarker marker = {id, kAgNowhere, kMapNone, flags};
    Describe(marker, name, description, thirdText, challengeMap);
    FrameBroadcast(kChCliQuestAdded, marker);
}

void OnQuestRemoved(uint32_t id) {
    ChCliMapState& map = ChCliMap();
    map.quests.erase(id);
    if (map.currentQuest == id) map.currentQuest = kQuestGone;
    FrameBroadcast(kChCliQuestRemoved, id);
}

void OnQuestDone(uint32_t id) {
    ChCliOwnDeeds().questsDone.Set(id);
    OnQuestRemoved(id);
}

void OnAllDone(std::span<const uint32_t> words) {
    ChCliOwnDeeds().questsDone.AssignBytes(words.data(), uint32_t(words.size_bytes()));
}

void OnSecondDetail(uint32_t id, CodedString text) {
    ChCliQuest* quest = Logged(id);
    if (!quest || !(quest->flags & kQuestHasDetails)) return;
    quest->challengeText2 = text;
    constexpr uint32_t kNoMap = 0;  // not kMapNone: this notice never says on which map the marker is
    FrameBroadcast(kChCliQuestDetailsChanged, {id, quest->marker, kNoMap, quest->flags});
}

void OnDetails(uint32_t id, CodedString first, CodedString second) {
    ChCliQuest* quest = Logged(id);
    if (!quest) return;
    quest->flags |= kQuestHasDetails;
    quest->challengeText1 = first;
    OnSecondDetail(id, second);
}

enum class Marker { kMoved, kCorrected, kFollowed };
template <Marker how>
void OnMarker(uint32_t id, Vec2 point, uint32_t plane, uint32_t map) {
    ChCliQuest* quest = Logged(id);
    if (!quest) return;
    quest->marker = AgLocationAt(point, plane);
    quest->markerMap = map;
    if (how == Marker::kMoved) {
        quest->flags |= kQuestMarkerMoved;
        FrameBroadcast(kChCliQuestMarkerMoved, *quest);
    } else if (how == Marker::kFollowed) {
        ChCliMap().currentQuest = id;
        FrameBroadcast(kChCliQuestMadeCurrent, *quest);
    } else if (id == ChCliMap().currentQuest) {
        FrameBroadcast(kChCliQuestCurrentShown, *quest);
    }
}

template <const UiEventCode<ChCliCompletion>& notice>
void OnCompleted(uint32_t experience, uint32_t skillPoints, uint32_t gold) {
    const ChCliReward reward = {ChCliReward::kExperienceAndGold, {experience, gold, skillPoints}};
    const size_t count = experience || skillPoints || gold ? 1 : 0;
    FrameBroadcast(notice, {nullptr, {&reward, count}});
}

void OnMissionGoals(uint32_t newGoals, uint32_t goals, uint32_t experience, uint32_t skillPoints, uint32_t gold) {
    const ChCliReward reward = {ChCliReward::kExperienceAndGold, {experience, gold, skillPoints}};
    const size_t count = experience || gold ? 1 : 0;  // skill points alone don't count
    FrameBroadcast(kChCliMissionGoalsReached,
                   {nullptr, {&reward, count}, goals & kMissionGoals, newGoals & kMissionGoals});
}

void OnReward(uint32_t kind, uint32_t a, uint32_t b, uint32_t c) {
    if (GameMsgRequire(HasRoom(ChCliMap().rewards))) ChCliMap().rewards.push_back({kind, {a, b, c}});
}

// Accepts several rewards, or a single one of the kind kExperienceAndGold. Only the kind of the first reward is
// checked, because the windows also go by that.
void OnMissionCompleted(uint32_t rating, CodedString title) {
    const std::vector<ChCliReward> rewards = std::exchange(ChCliMap().rewards, {});
    if (GameMsgRequire(rating <= kBestRating &&
                       (rewards.size() < 2 || rewards[0].kind != ChCliReward::kExperienceAndGold)))
        FrameBroadcast(kChCliMissionCompleted, {.title = title, .rewards = rewards, .rating = rating});
}

constexpr MsgRecvDef kReceives[] = {
    R<73, OnQuestToFollow, Entry, PointOrNone, U16, MapOrNone, U32, Str<8>, Str<8>, Str<8>, MapOrNone>,
    R<74, OnQuestDone, Entry>,
    R<75, OnAllDone, U32s<64>>,
    R<76, OnDetails, U32, Str<128>, Str<128>>,
    R<77, OnMarker<Marker::kMoved>, U32, PointOrNone, U16, MapOrNone>,
    R<78, OnCompleted<kChCliQuestCompleted>, U32, U32, U32>,
    R<80, OnQuest, Entry, U32, Str<8>, Str<8>, Str<8>, MapOrNone>,
    R<81, OnMarker<Marker::kCorrected>, U32, PointOrNone, U16, MapOrNone>,
    R<82, OnQuestRemoved, U32>,
    R<83, OnMarker<Marker::kFollowed>, U32, PointOrNone, U16, MapOrNone>,
    R<84, OnSecondDetail, U32, Str<128>>,
    R<108, OnCompleted<kChCliChallengeCompleted>, U32, U32, U32>,
    R<151, OnMissionGoals, U32, U32, U32, U32, U32>,
    R<152, OnMissionCompleted, U8, Str<128>>,
    R<153, OnReward, U8, U32, U32, U32>,
};

}  // namespace

void ChCliQuestsRegister() { GameMsgJoin({}, kReceives); }

const ChCliQuest* ChCliQuestEnumNext(uint32_t& cursor) { return EnumNext(ChCliMap().quests, cursor); }
const ChCliQuest* ChCliGetQuestEntry(uint32_t quest) { return ServiceFind(ChCliMap().quests, quest); }
const ChCliQuest* ChCliGetCurrentQuest() { return ChCliGetQuestEntry(ChCliMap().currentQuest); }
const BitArray& ChCliGetQuestDoneBits() { return ChCliOwnDeeds().questsDone; }

const ChCliQuest* ChCliQuestGetDetails(uint32_t id) {
    const ChCliQuest* quest = ChCliGetQuestEntry(id);
    return quest && quest->flags & kQuestHasDetails ? quest : nullptr;
}

void ChCliQuestSendSelected(uint32_t quest) {
    if (ChCliGetQuestEntry(quest)) CharMsgSend<18>(quest);
}

void ChCliQuestRequestDetails(uint32_t quest) {
    if (ChCliGetQuestEntry(quest)) CharMsgSend<19>(quest);
}

void ChCliQuestSetCurrent(uint32_t id) {
    const ChCliQuest* quest = ChCliGetQuestEntry(id);
    if (!quest) return;
    ChCliMap().currentQuest = id;
    const bool needsMarker = !AgIsSomewhere(quest->marker);
    if (!needsMarker) FrameBroadcast(kChCliQuestCurrentShown, *quest);  // otherwise, the answer brings the marker
    CharMsgSend<22>(id, needsMarker);
}

void ChCliQuestClearCurrent() {
    ChCliMap().currentQuest = kNoQuestWanted;
    FrameBroadcast(kChCliQuestCurrentCleared);
    CharMsgSend<20>();
}
