// The pages of the tournament window, and what they share.
#pragma once

#include "Client/Mission/MsCliLists.h"
#include "Ui/Game/Common/GmParts.h"

// Names for the numbers that the server sends about a tournament.
struct AtnFigures {
    explicit AtnFigures(const MsTournament& tournament)
        : listCount(tournament.values[0]),
          leastSize(tournament.partySizes[0]),
          mostSize(tournament.partySizes[1]),
          fee(tournament.values[5]),
          prizeCount(tournament.values[8]),
          prize(tournament.values[7]) {}

    uint32_t listCount;
    uint32_t leastSize, mostSize;  // the number of players in a party
    uint32_t fee;
    uint32_t prizeCount, prize;  // `prize` is the index of its text for ConstTournamentGet
};

// What the lists of a tournament show: the entrants; the pairs of the first round; the pairs of the current round and
// the standings so far; or only the standings, in the last round and after it.
enum class AtnListKind { kEntries, kFirstRound, kRounds, kLastRound };
AtnListKind AtnTournamentListKind(const MsTournament& tournament);

// The lines that describe a tournament.
FrameProcedure AtnTournamentDetailProc;
constexpr CtlMessage<void(uint32_t)> AtnDetailShow{65};  // does nothing if the tournament no longer exists

// The window's two pages: the list of all tournaments, and the parties of one.
enum AtnPageNotify : uint32_t {
    kAtnWantsList = 6,  // the list of all tournaments
    kAtnWantsClose,
    kAtnWantsTournament,  // data: the tournament's id
    kAtnWantsPartyList,   // data: the number of the list of parties
};
FrameProcedure AtnTournamentListProc;

FrameProcedure AtnViewPartiesProc;
constexpr CtlMessage<void(bool)> AtnPartiesAllowBack{64};
constexpr CtlMessage<void(MsTournamentListRef)> AtnPartiesShow{69};

// The parties of one list, in groups.
FrameProcedure AtnPartyListProc;
constexpr CtlMessage<void(MsTournamentListRef)> AtnPartyListShow{65};  // the tournament must exist

enum AtnSort : uint32_t { kAtnPaired, kAtnPlain };  // values of kPrefAutoTournPartySort
enum AtnGroup : int32_t { kAtnEntrants, kAtnThisRound, kAtnStandings };
struct AtnPartyListEntry {
    static constexpr uint32_t kUnpaired = 4;
    uint32_t index;
    // The parties of a pair have the slots 0 and 1, those of the next pair 2 and 3, and then 0 and 1 again, so that
    // neighbouring pairs get different colours. kUnpaired: no pair.
    uint32_t slot;
    bool operator==(const AtnPartyListEntry&) const = default;
};
std::vector<AtnPartyListEntry> AtnSortParties(std::span<const MsTournamentRow> parties, AtnGroup group, AtnSort sort);

void AtnPlaceButtons(UiStack& stack, HFrame right, HFrame left, float gapAbove);  // along the bottom
