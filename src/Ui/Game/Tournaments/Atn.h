// The window of the automated tournaments. It lists the tournaments, and shows who plays whom in each tournament.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure AtnMainProc;  // the create parameter is null, or points to an AgentId
// Shows the tournament's parties, without a button that leads back to the list.
constexpr CtlMessage<void(uint32_t)> AtnShowTournament{64};
