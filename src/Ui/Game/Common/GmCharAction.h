// A button beside a player's name, which opens a short list of what can be done with it.
#pragma once

#include "Engine/Controls/CtlApi.h"

enum GmCharAction : uint32_t {
    kGmCharWhisper,
    kGmCharBefriend,
    kGmCharRemoveFriend,
    kGmCharIgnore,
    kGmCharStopIgnoring,
    kGmCharActions,
};
struct GmCharActions {  // the create parameter points to it
    uint32_t mask;      // a bit for each that is offered
    const char16_t* name;
};
FrameProcedure GmCharActionProc;
constexpr uint32_t kGmCharActionPicked = 9;  // notified; data: the GmCharAction
