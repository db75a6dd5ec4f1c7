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

constexpr UiEventCode<std::string> kUiOpenUrl{0x10000179};  // an address for the browser

// What the servers' client posts comes with kFrPosted. False: it is something else.
template <class Record>
bool UiReadPosted(const FrPosted& posted, GcPosted id, Record& record) {
    if (GcPosted(posted.id) != id || posted.size < sizeof record) return false;
    std::memcpy(&record, posted.data, sizeof record);
    return true;
}
