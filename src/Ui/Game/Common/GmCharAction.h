// A button beside a player's name. It opens a short menu of actions, such as whispering to that player.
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
struct GmCharActions {  // the creation parameter points to this
    uint32_t mask;      // a bit for each GmCharAction on offer
    const char16_t* name;
};
FrameProcedure GmCharActionProc;
constexpr uint32_t kGmCharActionPicked = 9;  // a notification; data: the GmCharAction
