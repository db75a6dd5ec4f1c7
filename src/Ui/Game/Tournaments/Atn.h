// The window of the automated tournaments: which there are, and who plays whom in one of them.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure AtnMainProc;                                  // create parameter: an AgentId*, or nothing
constexpr CtlMessage<void(uint32_t)> AtnShowTournament{64};  // its parties, without a way back to the list
