// The implementations of AgentViews, the interface through which the game state drives the 3D world.
#pragma once

#include "Client/AgentViews.h"

AgentViews& AvGetStateViews();  // while a map is loaded
AgentViews& AvGetIdleViews();   // at other times: handles only composites and the music
