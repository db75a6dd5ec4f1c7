// Queries and events for the whole interface.
#pragma once

#include <cstring>
#include <string>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"
#include "Net/Client/Gc.h"

// The screen that the player sees.
enum class UiState : uint32_t {
    kAccount = 0,
    kLogin = 1,
    kCharacters = 2,
    kPlayMode = 3,
    kCreation = 4,
    kBetween = 5,  // one page has closed, and the next isn't open yet
    kStore = 6,
    kLoading = 7,
    kGame = 8,
    kLeaving = 9,
    kNothing = 10,  // no screen exists, as while the program starts
};
constexpr UiEventCode<void, UiState> kUiQueryState{0x1000016E};
inline UiState UiGetState() {
    UiState state = UiState::kNothing;
    FrameBroadcast(kUiQueryState, state);
    return state;
}

constexpr UiEventCode<> kUiCharactersShown{0x10000140}, kUiLoginShown{0x10000141};
// True: a character enters the world. False: it has left. Both clear the chat.
constexpr UiEventCode<bool> kUiPlaying{0x10000050};

// Ways out of the game. kUiAskLogOut asks whether to log out, and kUiAskLeave whether to go to the character selection.
// If the player agrees, kUiLeaveGame follows, which disconnects from the game server.
constexpr UiEventCode<> kUiAskLogOut{0x1000016A};
constexpr UiEventCode<bool> kUiAskLeave{0x1000017C};  // false: doesn't ask, and resets kUiQueryAskedToLeave
constexpr UiEventCode<void, bool> kUiQueryAskedToLeave{0x1000017E};  // whether kUiAskLeave has asked the player
struct UiLeaveGame {
    bool isWanted = false;      // the player wants to leave; false: see UiEndConnection
    bool toCharacters = false;  // to the character selection; false: to the login
};
constexpr UiEventCode<UiLeaveGame> kUiLeaveGame{0x1000009A};
// Ends the connection to the game server, or the attempt to connect. The player stays on the current screen.
inline void UiEndConnection() { FrameBroadcast(kUiLeaveGame, {.isWanted = false}); }
constexpr UiEventCode<> kUiDisconnect{0x1000008C};  // also ends the connection
constexpr UiEventCode<> kUiConnectCancelled{0x1000016F};

// Requests to travel. If the player is on a map, the party comes along.
struct UiDistrictChoice {
    uint32_t map;
    int32_t region;
    uint32_t language;
    uint32_t number;  // 0: any
};
constexpr UiEventCode<UiDistrictChoice> kUiTravelToDistrict{0x10000178};
constexpr UiEventCode<GcId> kUiTravelToHall{0x10000175};  // the hall of the guild with this key
constexpr UiEventCode<> kUiTravelToArenas{0x10000174}, kUiTravelBack{0x10000176}, kUiTravelHome{0x10000177};
constexpr UiEventCode<> kUiEnterUnattended{0x1000016D};  // with the account from the command line

// The character creation answers these while it is open.
constexpr UiEventCode<void, bool> kUiQueryCreationCancelled{0x10000165};
// Whether the new character is about to enter the world.
constexpr UiEventCode<void, bool> kUiQueryNewCharacterEnters{0x10000166};

constexpr UiEventCode<> kUiToggleOptions{0x1000016B};

// Web addresses, which open in the browser.
constexpr UiEventCode<std::string> kUiOpenUrl{0x10000179};
constexpr UiEventCode<std::string> kUiUrlDeclined{0x1000017A}, kUiUrlOpened{0x1000017B};

// Reads a record that the network client has posted, from the data of a kFrPosted message. Returns false if the message
// is a different one.
template <class Record>
bool UiReadPosted(const FrPosted& posted, GcPosted id, Record& record) {
    if (GcPosted(posted.id) != id || posted.size < sizeof record) return false;
    std::memcpy(&record, posted.data, sizeof record);
    return true;
}
