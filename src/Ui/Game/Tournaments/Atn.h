// The window of the automated tournaments: a list of them, and who plays whom in each.
#pragma once

#include "Engine/Controls/CtlApi.h"

// Creation parameter: null, or an AgentId* with the agent whose name the window gets as its title.
FrameProcedure AtnMainProc;
constexpr CtlMessage<void(uint32_t)> AtnShowTournament{64};  // shows its parties, without a button back to the list
