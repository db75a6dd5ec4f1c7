// What all of the interface can hear: these go to every frame that subscribed (FrameSubscribe, FrameBroadcast).
#pragma once

#include "Base/rtl/Types.h"

enum UiEvent : uint32_t {
    kUiQueryState = 0x1000016E,  // result: UiState
    kUiOpenUrl = 0x10000179,     // const char*: an address for the browser
};
