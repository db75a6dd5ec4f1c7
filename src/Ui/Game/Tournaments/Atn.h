// The window of the automated tournaments: a list of them, and who plays whom in each.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure AtnMainProc;                                  // creation parameter: an AgentId*, or nothing
constexpr CtlMessage<void(uint32_t)> AtnShowTournament{64};  // shows its parties, without a button back to the list
