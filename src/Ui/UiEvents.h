// What all of the interface can hear: these go to every frame that subscribed (FrameSubscribe, FrameBroadcast).
#pragma once

#include <cstring>

#include "Engine/Frame/FrTypes.h"
#include "Net/Client/Gc.h"

enum UiEvent : uint32_t {
    kUiQueryState = 0x1000016E,  // result: UiState
    kUiOpenUrl = 0x10000179,     // const char*: an address for the browser
};

// What the servers' client posts comes with kFrPosted. False: it is something else.
template <class Record>
bool UiReadPosted(const FrPosted& posted, GcPosted id, Record& record) {
    if (GcPosted(posted.id) != id || posted.size < sizeof record) return false;
    std::memcpy(&record, posted.data, sizeof record);
    return true;
}
