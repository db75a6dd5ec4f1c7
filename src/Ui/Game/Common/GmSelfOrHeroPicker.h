// A row of small dolls: the player's character and its heroes. The player picks the one that a window is about, and all
// pickers on the screen follow.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"

FrameProcedure GmSelfOrHeroPickerProc;
constexpr uint32_t kGmSelfOrHeroPicked = 6;  // a notification; data: the agent
constexpr CtlMessage<AgentId()> GmSelfOrHeroPickerGetAgent{64};
constexpr CtlMessage<void(AgentId)> GmSelfOrHeroPickerSelect{65};
