// The lists that the game server sends for the windows: matches to watch, boards of feats, and tournaments. The
// getters' pointers stay valid until the next message.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "Const/ConstMatch.h"
#include "Engine/Frame/FrNotice.h"

// The matches that the player can watch, with the flags and values of the server's messages.
struct MsMatch {
    struct Side {
        bool flagA, flagB;
        std::array<uint32_t, 8> values;
        std::u16string name;
    };
    uint32_t id;
    std::array<uint32_t, 5> values;
    std::vector<Side> sides;  // two at most
};
uint32_t MsCliObserveCount();
const MsMatch* MsCliObserveGet(uint32_t index);  // null: no such match
const MsMatch* MsCliObserveFind(uint32_t id);    // null: no such match
void MsCliObserveRefresh();  // ends with kMsMatchesListed; the server is asked at most every 15 seconds
void MsCliObserveMatch(uint32_t id);
constexpr UiEventCode<> kMsMatchesListed{0x1000010C};

// Feats.
struct MsFeatBoard {
    uint32_t category, board;
    auto operator<=>(const MsFeatBoard&) const = default;
};
struct MsFeat {
    uint32_t index;
    uint32_t value;
    uint32_t score;
    std::u16string text;
    std::vector<std::u16string> names;  // players' names, which aren't coded strings
};
// Asks for a board, unless it arrived less than a minute ago. kMsFeatBoardReady reports that the board can be read.
// There is no notice for a board that has never had any feats, because a window has nothing to add then.
void MsCliFeatRequest(uint32_t category, uint32_t board);
const MsFeat* MsCliFeatGet(uint32_t category, uint32_t board, uint32_t index);  // may be null
constexpr UiEventCode<MsFeatBoard> kMsFeatBoardReady{0x10000084};

// Tournaments. Their times are seconds on the server's clock. Add `base` to compare them with TimeGetSeconds.
struct MsTournament {
    enum Kind : uint32_t { kForLobbies = 0, kForGuildHalls = 1 };
    enum State : uint32_t { kAnnounced, kTakesEntries, kRoundIsCalled, kRoundIsPlayed, kRoundIsOver, kOver };

    uint32_t id;
    uint32_t kind;
    TextId name;
    TextId titleFormat;  // may be kTextNone
    uint32_t entriesOpen, entriesClose;
    uint32_t start;                      // when the next round begins
    std::array<uint32_t, 2> partySizes;  // the smallest and the largest
    ConstTournamentProgress rounds;
    std::array<uint32_t, 9> values;  // AtnFigures names those that the windows show
    uint32_t state;
    uint32_t base;
};
// A party in one of a tournament's lists.
struct MsTournamentRow {
    uint32_t id;
    std::u16string name, tag;
    int32_t opponent;  // -1: none
    // Wins, losses, draws, byes, tie-break and points: of the whole tournament, and of this round's group.
    std::array<uint32_t, 6> values, valuesInGroup;
    std::array<uint32_t, 3> words;  // the first is the rating; the second: whether the party plays this round
    uint32_t position;              // from 1
    uint32_t state;
};
uint32_t MsCliTournamentCount();
const MsTournament* MsCliTournamentGet(uint32_t id);        // may be null
const MsTournament* MsCliTournamentNext(uint64_t& cursor);  // `cursor` begins at 0; null: no more
uint32_t MsCliTournamentGetScheduleKind(uint32_t id);       // the number of the list with the player's party; 0: none
bool MsCliTournRequestRows(uint32_t id, uint32_t list);     // false: there is no such tournament
uint32_t MsCliTournamentGetRowCount(uint32_t id, uint32_t list);
const MsTournamentRow* MsCliTournamentGetRow(uint32_t id, uint32_t list, uint32_t index);  // may be null
void MsCliTournRemind();  // updates the reminder of the next round

constexpr UiEventCode<> kMsScheduleChanged{0x10000113};
constexpr UiEventCode<> kMsTournamentsChanged{0x10000159};
struct MsTournamentListRef {
    uint32_t id, list;
};
constexpr UiEventCode<MsTournamentListRef> kMsTournamentRowsArrived{0x1000015A};
struct MsReminder {
    enum Button : uint32_t { kEnter = 1, kCancel = 2, kView = 4 };
    CodedString text;  // null: the previous reminder no longer applies
    uint32_t buttons;
    uint32_t tournament;
    uint32_t secondsLeft;
};
constexpr UiEventCode<MsReminder> kMsReminder{0x1000013A};
