// How the own party enters missions and battles. The leader asks; the server answers with an error, or reports the
// entry's progress until the party travels. One request waits for its answer at a time.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

bool PyCliIsLocked();  // no members may come or go: it looks at battles, or is entering
bool PyCliIsEntering();
bool PyCliIsEntryPending();  // for a tournament
constexpr UiEventCode<bool> kPartyLockChanged{0x10000127}, kPartyEnteringChanged{0x1000012D};
constexpr UiEventCode<> kPartyIsToChooseAMap{0x10000128};  // the server has nothing more for it here
bool PyCliIsToChooseAMap();                                // that was told

struct PartyStatusLine {
    CodedString text;  // empty: the line goes
    bool canCancel;
    uint32_t time;  // to count down, in seconds
};
constexpr UiEventCode<PartyStatusLine> kPartyStatusLine{0x1000012A};
std::optional<PartyStatusLine> PyCliGetStatusLine();  // as it was told last, with the time that is left

// Errors, of the server or of a request that wasn't sent. The first three notices have their text in the chat already.
enum PartyErrorCode : uint32_t { kPartyBusy = 2, kPartyNotNow = 42, kPartyNotLeader = 55, kPartyNoError = 80 };
constexpr uint32_t kPartyNoBattleError = 8;  // battles have codes of their own
struct PartyError {
    uint32_t code;
    CodedString text;
};
struct PartyEntryError {
    uint32_t code, battleCode;
    CodedString text;
};
constexpr UiEventCode<PartyError> kPartyGuideModeFailed{0x10000114}, kPartyRequestFailed{0x10000116},
    kPartyCancelFailed{0x10000129};
constexpr UiEventCode<PartyEntryError> kPartyEntryFailed{0x10000137};
constexpr UiEventCode<PartyError> kPartyBattleFailed{0x1000013B};  // with a code of battles

// Missions. Where there are several ways into one, the server has a list.
struct PartyMissionChoices {
    struct Option {
        uint32_t value;
        TextId name, description;
    };
    std::vector<uint32_t> maps;
    std::vector<Option> options;
};
void PyCliRequestMissionChoices();
constexpr UiEventCode<PartyMissionChoices> kPartyMissionChoices{0x1000012B};  // neither of its lists is empty

void PyCliEnterMission(uint32_t map, uint32_t value, uint32_t option);
void PyCliEnterMissionDefault(uint32_t option);  // that of this place
void PyCliCancelEntry();
constexpr UiEventCode<> kPartyRedirectOffered{0x1000012C};  // to another mission
void PyCliAcceptRedirect();

// Battles are listed while the party is in guide mode.
namespace PartyClient {
struct BattleGuideEntry {
    uint32_t index;
    uint32_t type;
    std::u16string name;
    uint32_t valueX, valueY;
    uint32_t tournament;  // 0: none
};
}  // namespace PartyClient
void PyCliEnterGuideMode();
void PyCliLeaveGuideMode();
bool PyCliIsInGuideMode();
constexpr UiEventCode<bool> kPartyGuideModeChanged{0x10000115};

// When these change, kMsScheduleChanged tells, as it does for tournaments.
const PartyClient::BattleGuideEntry* PyCliGetBattle(uint32_t index);
const PartyClient::BattleGuideEntry* PyCliNextBattle(uint32_t& cursor);  // of those that can be entered; from 0
void PyCliEnterBattle(uint32_t index, const char16_t* text);
void PyCliEnterTournamentBattle(uint32_t tournament);
