// A row of small dolls: the player's character and the player's heroes. The player picks the agent that a window is
// about. All rosters on the screen show the same pick.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"

FrameProcedure GmPosseRosterProc;
constexpr uint32_t kGmRosterPicked = 6;  // a notification; data: the agent that the player has picked
constexpr CtlMessage<AgentId()> GmPosseRosterGetAgent{64};
constexpr CtlMessage<void(AgentId)> GmPosseRosterSelect{65};
