// How the player's party enters missions and battles. The leader sends a request. The server answers with an error, or
// reports the progress until the party travels. Only one request can be pending.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

bool PyCliIsLocked();  // nobody may join or leave, because the party is choosing a battle, or entering
bool PyCliIsEntering();
bool PyCliIsEntryPending();  // whether the party is about to enter a tournament's round
constexpr UiEventCode<bool> kPartyLockChanged{0x10000127}, kPartyEnteringChanged{0x1000012D};
constexpr UiEventCode<> kPartyIsToChooseAMap{0x10000128};  // there is nothing more to do on the current map
bool PyCliIsToChooseAMap();

struct PartyStatusLine {
    CodedString text;  // empty: hide the line
    bool canCancel;
    uint32_t time;  // the countdown in seconds
};
constexpr UiEventCode<PartyStatusLine> kPartyStatusLine{0x1000012A};
std::optional<PartyStatusLine> PyCliGetStatusLine();  // the latest status line, with the time that remains

// Errors of the server, or of requests that weren't sent. The chat already shows the texts, except those of
// kPartyEntryFailed and kPartyBattleFailed.
enum PartyErrorCode : uint32_t { kPartyBusy = 2, kPartyNotNow = 42, kPartyNotLeader = 55, kPartyNoError = 80 };
constexpr uint32_t kPartyNoBattleError = 8;  // the code for "no error" in battles, which don't use PartyErrorCode
struct PartyError {
    uint32_t code;
    CodedString text;
};
struct PartyEntryError {
    uint32_t code, battleCode;
    CodedString text;
};
constexpr UiEventCode<PartyError> kPartyBattleChoiceFailed{0x10000114}, kPartyRequestFailed{0x10000116},
    kPartyCancelFailed{0x10000129};
constexpr UiEventCode<PartyEntryError> kPartyEntryFailed{0x10000137};
constexpr UiEventCode<PartyError> kPartyBattleFailed{0x1000013B};  // `code` isn't a PartyErrorCode

// Missions. If there are several ways to enter a mission, the server sends a list.
struct PartyMissionChoices {
    struct Option {
        uint32_t value;  // for PyCliEnterMission
        TextId name, description;
    };
    std::vector<uint32_t> maps;
    std::vector<Option> options;
};
void PyCliRequestMissionChoices();
constexpr UiEventCode<PartyMissionChoices> kPartyMissionChoices{0x1000012B};  // posted only if neither list is empty

// `value` is that of the chosen PartyMissionChoices::Option. `serverFlag` is only passed on; windows send 0.
void PyCliEnterMission(uint32_t map, uint32_t value, uint32_t serverFlag);
void PyCliEnterMissionDefault(uint32_t serverFlag);  // enters the mission that belongs to the current map
void PyCliCancelEntry();
constexpr UiEventCode<> kPartyOtherMissionOffered{0x1000012C};  // the server offers another mission
void PyCliAcceptRedirect();                                     // enters that mission

// Battles. While the leader chooses one, the party is in guide mode, and the server keeps the list up to date.
namespace PartyClient {
struct BattleGuideEntry {
    uint32_t index;
    uint32_t type;
    std::u16string name;
    uint32_t valueX, valueY;  // as the server sent them
    uint32_t tournament;      // 0: none
};
}  // namespace PartyClient
void PyCliEnterGuideMode();  // asks the server to begin the choice of a battle
void PyCliLeaveGuideMode();  // asks the server to end it
bool PyCliIsChoosingBattle();
constexpr UiEventCode<bool> kPartyChoosingBattleChanged{0x10000115};

// kMsScheduleChanged reports changes to battles, as it does for tournaments.
const PartyClient::BattleGuideEntry* PyCliGetBattle(uint32_t index);
// Returns the next battle that can be entered; null: no more. `cursor` begins at 0.
const PartyClient::BattleGuideEntry* PyCliNextBattle(uint32_t& cursor);
void PyCliEnterBattle(uint32_t index, const char16_t* text);  // `text` is only passed on to the server
void PyCliEnterTournamentBattle(uint32_t tournament);
