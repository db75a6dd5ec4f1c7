#include <algorithm>

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCliContext.h"
#include "Const/ConstMission.h"

using PartyClient::BattleGuideEntry;

namespace {

using namespace MsgTable;

PyCliContext::Entering& State() { return PyCliState::Get().entering; }
bool HasParty() { return PyCliFindParty(kPartyOwn) != nullptr; }

// Errors.

constexpr TextId kOtherError = 2599;  // for codes without a text of their own; kPartyNotNow has the same text
constexpr TextId kErrorTexts[kPartyNoError] = {
    59896,       63117,       kOtherError, 2582,        2583,  2584,  62668, 55090, 55091, 2585,   //
    2587,        2588,        2589,        62670,       2590,  2591,  59836, 59837, 61676, 59897,  //
    64065,       64066,       64067,       61677,       59898, 59838, 59899, 61678, 59900, 64903,  //
    68607,       80958,       2592,        kOtherError, 2593,  2594,  2595,  2596,  2597,  2598,   //
    kOtherError, kOtherError, 2599,        2600,        75274, 77637, 2601,  2602,  2603,  2604,   //
    2605,        2606,        2607,        2608,        2609,  2610,  2611,  2612,  2613,  2614,   //
    2615,        57807,       57808,       2616,        51802, 2617,  51803, 2618,  57809, 2619,   //
    82876,       83575,       83576,       85987,       88098, 88099, 89153, 89154, 89155, 89156,
};
constexpr TextId kBattleErrorTexts[kPartyNoBattleError] = {33746, 2620, 2621, 2622, 2623, 2624, 2625, 51804};
using ErrorCode = Below<kPartyNoError, U8>;
using BattleErrorCode = Below<kPartyNoBattleError, U8>;

CodedString ErrorText(uint32_t code) {
    constexpr uint32_t kLevelTooLow = 46, kLevelTooHigh = 47, kTooManyHelpers = 68, kLacksFeature = 70;
    constexpr TextId kTextFeature = 82779;
    // The defaults of MapRecord aren't 0.
    constexpr MapRecord kNowhere = {
        .largestParty = 0, .partyPlacesOnlyForPlayers = 0, .lowestLevel = 0, .highestLevel = 0};
    const bool isInMap = MsCliGetInstanceType() != kInstanceNone && MsCliGetMapId() < kMapNone;
    const MapRecord& map = isInMap ? ConstMissionGet(MsCliGetMapId()) : kNowhere;
    const TextId text = kErrorTexts[code];
    switch (code) {
        case kLevelTooLow:
        case kLevelTooHigh: return TextEncodeFormat(text, {{kNum1, map.lowestLevel}, {kNum2, map.highestLevel}});
        case kTooManyHelpers:
            return TextEncodeFormat(text, {{kNum1, map.largestParty - map.partyPlacesOnlyForPlayers}});
        case kLacksFeature: return TextEncodeFormat(text, {{kCoded1, TextEncodeId(kTextFeature)}});
        default: return TextEncodeId(text);
    }
}

void ShowError(UiEventCode<PartyError> notice, uint32_t code) {
    const CodedString text = ErrorText(code);
    CommCliShowCodedText(kChatSystem, text);
    FrameBroadcast(notice, {code, text});
}

void FailEntry(uint32_t code) { FrameBroadcast(kPartyEntryFailed, {code, kPartyNoBattleError, ErrorText(code)}); }

// Returns why the player can't send a request that is only for leaders, or kPartyNoError.
uint32_t CheckRequest(bool isPossibleNow) {
    const auto [battleChoice, cancel, entry] = State().awaited;
    if (battleChoice || cancel || entry) return kPartyBusy;
    if (!isPossibleNow) return kPartyNotNow;
    return PyCliIsLeader() ? kPartyNoError : kPartyNotLeader;
}

void Lock() {
    if (State().locks++ == 0) FrameBroadcast(kPartyLockChanged, true);
}

// Releases a lock, if there still is one: the callers notify windows first, and a window may end the game, which resets
// the locks.
void Unlock() {
    if (State().locks > 0 && --State().locks == 0) FrameBroadcast(kPartyLockChanged, false);
}

// Battles.

enum BattleType : uint32_t { kTournamentSignUp = 6, kTournamentRound = 7, kTournamentFinal = 8 };

bool IsAvailable(const BattleGuideEntry& battle) {
    const bool hasTournament = battle.tournament && MsCliTournamentGet(battle.tournament);
    const bool isSignedUp = hasTournament && MsCliTournamentGetScheduleKind(battle.tournament) != 0;
    switch (battle.type) {
        case kTournamentSignUp: return hasTournament && !isSignedUp;
        case kTournamentRound:
        case kTournamentFinal: return isSignedUp;
        default: return hasTournament || !battle.tournament;
    }
}

template <PartyRequest Id>
void RequestChoosingBattle(bool isOn) {
    if (!HasParty()) return;
    if (const uint32_t code = CheckRequest(State().isChoosingBattle != isOn); code != kPartyNoError)
        return ShowError(kPartyRequestFailed, code);
    PyMsgSend<Id>();
    State().awaited.battleChoice = true;
}

void TellBattlesChanged() { FrameBroadcast(kMsScheduleChanged); }

// With `IsAlone`, the battle isn't part of a list. After a list, the server sends message 436.
template <bool IsAlone>
void OnBattle(uint32_t index, uint32_t type, const char16_t* name, uint32_t valueX, uint32_t valueY,
              uint32_t tournament) {
    State().battles.Put(index, {index, type, name, valueX, valueY, tournament});
    if (IsAlone && type != kTournamentSignUp) TellBattlesChanged();  // sign-ups appear with the next change
}

void OnBattleGone(uint32_t index) {
    if (index >= State().battles.End()) return LogPrintf(kLogProblem, "Party: there is no battle %u", index);
    State().battles.Erase(index);  // may be empty already
    TellBattlesChanged();
}

void OnBattlesGone() {
    State().battles.Clear();
    TellBattlesChanged();
}

void OnBattleChoiceFailed(uint32_t code) {
    State().awaited.battleChoice = false;
    ShowError(kPartyBattleChoiceFailed, code);
}

void SetChoosingBattle(bool isOn) {
    State().awaited.battleChoice = false;
    State().isChoosingBattle = isOn;
    FrameBroadcast(kPartyChoosingBattleChanged, isOn);
}

void OnBattleChoiceBegins() {
    if (State().isChoosingBattle) return LogPrintf(kLogProblem, "Party: the choice of a battle begins twice");
    Lock();
    SetChoosingBattle(true);
}

void OnBattleChoiceEnds() {
    if (!State().isChoosingBattle)
        return LogPrintf(kLogProblem, "Party: the choice of a battle ends without having begun");
    OnBattlesGone();
    SetChoosingBattle(false);
    Unlock();
}

// Missions.

struct Maps : U16s<16> {
    static bool Accepts(Type maps) { return std::ranges::all_of(maps, Below<kMapNone, U16>::Accepts); }
};

void OfferChoices() {
    const PartyMissionChoices& choices = *State().choices;
    if (!choices.maps.empty() && !choices.options.empty()) FrameBroadcast(kPartyMissionChoices, choices);
}

void OnChoices(std::span<const uint16_t> maps, RepeatedFields<U32, U32, U32> options) {
    PartyMissionChoices& choices = State().choices.emplace();
    choices.maps.assign(maps.begin(), maps.end());
    for (auto [value, name, description] : options) choices.options.push_back({value, name, description});
    OfferChoices();
}

void ShowStatusLine(const PartyStatusLine& line) {
    State().line = {line.text, line.canCancel, line.time, TimeGetMs()};
    FrameBroadcast(kPartyStatusLine, line);
}

void OnEntryState(uint32_t state, bool canCancel, const char16_t* text) {
    State().awaited.cancel = false;
    State().awaited.entry = false;
    if (state == State().state) return;
    const bool wasEntering = State().state != 0;
    if (!wasEntering) {
        Lock();
        FrameBroadcast(kPartyEnteringChanged, true);
        if (*text) ShowStatusLine({text, canCancel, 0});
    } else if (state == 0) {
        State().line = {};
        FrameBroadcast(kPartyEnteringChanged, false);
        Unlock();
    }
    State().state = state;  // during the notices above, PyCliIsEntering still gives the old answer
    MsCliTournRemind();
}

void OnTournamentFlags(uint32_t flags) {
    PyCliState::Get().tournamentFlags = flags;
    MsCliTournRemind();
}

void OnStatusLine(uint32_t time, bool canCancel, const char16_t* text) { ShowStatusLine({text, canCancel, time}); }
void OnRequestFailed(uint32_t code) { ShowError(kPartyRequestFailed, code); }
void OnBattleFailed(uint32_t code) {
    FrameBroadcast(kPartyBattleFailed, {code, TextEncodeId(kBattleErrorTexts[code])});
}

void OnToChooseAMap() {
    State().isToChooseAMap = true;
    FrameBroadcast(kPartyIsToChooseAMap);
}

void OnOtherMissionOffered() {
    State().isOtherMissionOffered = true;
    FrameBroadcast(kPartyOtherMissionOffered);
}

void OnCancelFailed(uint32_t code) {
    State().awaited.cancel = false;
    ShowError(kPartyCancelFailed, code);
}

void OnEntryFailed(uint32_t code) {
    State().awaited.entry = false;
    FailEntry(code);
}

void OnEntryFailedWithText(const char16_t* text) {
    State().awaited.entry = false;
    FrameBroadcast(kPartyEntryFailed, {kPartyNoError, kPartyNoBattleError, text});
}

void OnBattleEntryFailed(uint32_t code) {
    State().awaited.entry = false;
    FrameBroadcast(kPartyEntryFailed, {kPartyNoError, code, TextEncodeId(kBattleErrorTexts[code])});
}

constexpr MsgRecvDef kReceives[] = {
    R<433, OnBattle<true>, U8, U8, Str<32>, U32, U8, U32>,
    R<434, OnBattlesGone>,
    R<435, OnBattle<false>, U8, U8, Str<32>, U32, U8, U32>,
    R<436, TellBattlesChanged>,
    R<437, OnBattleGone, U8>,
    R<438, OnBattleChoiceFailed, ErrorCode>,
    R<439, OnBattleChoiceBegins>,
    R<440, OnBattleChoiceEnds>,
    R<441, OnStatusLine, U16, U8, Str<122>>,
    R<442, OnRequestFailed, ErrorCode>,
    R<443, OnTournamentFlags, U32>,
    R<466, GameMsgToNotice<kMsMessageBox>, Str<122>>,
    R<467, OnToChooseAMap>,
    R<468, OnCancelFailed, ErrorCode>,
    R<469, OnChoices, Maps, Repeat<16, U32, U32, U32>>,
    R<470, OnOtherMissionOffered>,
    R<471, OnEntryState, U8, U8, Str<122>>,
    R<481, OnEntryFailed, ErrorCode>,
    R<482, OnEntryFailedWithText, Str<122>>,
    R<483, OnBattleEntryFailed, BattleErrorCode>,
    R<484, OnBattleFailed, BattleErrorCode>,
};

}  // namespace

std::span<const MsgRecvDef> PyCliEntryReceives() { return kReceives; }

bool PyCliIsLocked() { return State().locks != 0; }
bool PyCliIsEntering() { return State().state != 0; }
bool PyCliIsToChooseAMap() { return State().isToChooseAMap; }
bool PyCliIsChoosingBattle() { return State().isChoosingBattle; }

std::optional<PartyStatusLine> PyCliGetStatusLine() {
    const auto& [text, canCancel, seconds, receivedAt] = State().line;
    if (text.empty()) return {};
    const uint32_t passed = (TimeGetMs() - receivedAt) / 1000;
    uint32_t remaining = 0;  // 0: there is no countdown
    if (seconds != 0) remaining = seconds > passed ? seconds - passed : 1;
    return PartyStatusLine{text.c_str(), canCancel, remaining};
}

bool PyCliIsEntryPending() {
    constexpr uint32_t kPendingState = 3, kPendingBit = 1;
    return State().state == kPendingState || PyCliState::Get().tournamentFlags & kPendingBit;
}

void PyCliRequestMissionChoices() {
    if (State().choices) return OfferChoices();
    PyMsgSend<kPyMissionChoices>();
}

void PyCliEnterMission(uint32_t map, uint32_t value, uint32_t serverFlag) {
    if (const uint32_t code = CheckRequest(!PyCliIsEntering()); code != kPartyNoError) return FailEntry(code);
    if (!HasParty()) return;
    if (map == kMapNone)
        PyMsgSend<kPyEnterMissionOfMap>(serverFlag);
    else
        PyMsgSend<kPyEnterMission>(map, value, serverFlag);
    State().awaited.entry = true;
}

void PyCliEnterMissionDefault(uint32_t serverFlag) { PyCliEnterMission(kMapNone, 0, serverFlag); }

void PyCliCancelEntry() {
    // Players see the same text as for kPartyBusy.
    if (State().awaited.cancel || State().awaited.entry) return ShowError(kPartyRequestFailed, kPartyNotNow);
    if (!HasParty()) return;
    PyMsgSend<kPyCancelEntry>();
    State().awaited.cancel = true;
}

void PyCliAcceptRedirect() {
    if (CheckRequest(State().isOtherMissionOffered && !PyCliIsEntering()) != kPartyNoError) return;
    PyMsgSend<kPyAcceptRedirect>();
    State().awaited.entry = true;
}

void PyCliEnterGuideMode() { RequestChoosingBattle<kPyEnterGuideMode>(true); }
void PyCliLeaveGuideMode() { RequestChoosingBattle<kPyLeaveGuideMode>(false); }

const BattleGuideEntry* PyCliGetBattle(uint32_t index) { return State().battles.Get(index); }

const BattleGuideEntry* PyCliNextBattle(uint32_t& cursor) {
    while (const BattleGuideEntry* battle = State().battles.Next(cursor))
        if (IsAvailable(*battle)) return battle;
    return nullptr;
}

void PyCliEnterBattle(uint32_t index, const char16_t* text) {
    if (!HasParty()) return;
    if (const uint32_t code = CheckRequest(State().isChoosingBattle && !PyCliIsEntering()); code != kPartyNoError)
        return FailEntry(code);
    if (index == 0 || !PyCliGetBattle(index)) return FailEntry(kPartyNotNow);
    PyMsgSend<kPyEnterBattle>(index, text);
    State().awaited.entry = true;
}

void PyCliEnterTournamentBattle(uint32_t tournament) {
    for (uint32_t cursor = 0; const BattleGuideEntry* battle = PyCliNextBattle(cursor);)
        if (battle->tournament == tournament) return PyCliEnterBattle(battle->index, u"");
    PyCliEnterBattle(0, u"");  // only reports an error
}
