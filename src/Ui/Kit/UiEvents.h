// What all of the interface can ask and hear.
#pragma once

#include <cstring>
#include <string>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"
#include "Net/Client/Gc.h"

// What the player sees.
enum class UiState : uint32_t {
    kAccount = 0,
    kLogin = 1,
    kCharacters = 2,
    kPlayMode = 3,
    kCreation = 4,
    kBetween = 5,
    kStore = 6,
    kLoading = 7,
    kGame = 8,
    kLeaving = 9,
    kNothing = 10,
};
constexpr UiEventCode<void, UiState> kUiQueryState{0x1000016E};
inline UiState UiGetState() {
    UiState state = UiState::kNothing;
    FrameBroadcast(kUiQueryState, state);
    return state;
}

constexpr UiEventCode<> kUiCharactersShown{0x10000140}, kUiLoginShown{0x10000141};
constexpr UiEventCode<bool> kUiPlaying{0x10000050};  // a character sets out, or is back: the chat begins anew

// The ways out of the game. The first two only ask; the third drops the game server.
constexpr UiEventCode<> kUiAskLogOut{0x1000016A};
constexpr UiEventCode<bool> kUiAskLeave{0x1000017C};         // false: only forget the last answer
constexpr UiEventCode<void, bool> kUiQueryLeft{0x1000017E};  // what was asked for last
struct UiLeave {
    bool isWanted = false;      // by the player; if not, a connection is only given up
    bool toCharacters = false;  // if not, to the login
};
constexpr UiEventCode<UiLeave> kUiLeave{0x1000009A};
constexpr UiEventCode<> kUiDisconnect{0x1000008C};
constexpr UiEventCode<> kUiConnectCancelled{0x1000016F};

// Travels. In a map they take the party along.
struct UiDistrictChoice {
    uint32_t map;
    int32_t region;
    uint32_t language;
    uint32_t number;  // 0: any
};
constexpr UiEventCode<UiDistrictChoice> kUiTravelToDistrict{0x10000178};
constexpr UiEventCode<GcId> kUiTravelToHall{0x10000175};  // of the guild with this key
constexpr UiEventCode<> kUiTravelToArenas{0x10000174}, kUiTravelBack{0x10000176}, kUiTravelHome{0x10000177};
constexpr UiEventCode<> kUiEnterUnattended{0x1000016D};  // as the command line says

// The making of a character answers these while it lasts.
constexpr UiEventCode<void, bool> kUiQueryCreationCancelled{0x10000165};
constexpr UiEventCode<void, bool> kUiQueryCreationEnters{0x10000166};  // the new character is on its way

constexpr UiEventCode<> kUiToggleOptions{0x1000016B};

// Addresses for the browser.
constexpr UiEventCode<std::string> kUiOpenUrl{0x10000179};
constexpr UiEventCode<std::string> kUiUrlDeclined{0x1000017A}, kUiUrlOpened{0x1000017B};

// What the servers' client posts comes with kFrPosted. False: it is something else.
template <class Record>
bool UiReadPosted(const FrPosted& posted, GcPosted id, Record& record) {
    if (GcPosted(posted.id) != id || posted.size < sizeof record) return false;
    std::memcpy(&record, posted.data, sizeof record);
    return true;
}
