// The seam of the game state, filled with the real views.
#pragma once

#include "Client/AgentViews.h"

AgentViews& AvGetStateViews();  // while there is a map to show them in
AgentViews& AvGetIdleViews();   // at other times: it only knows about composites
