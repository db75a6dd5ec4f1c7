// The implementations of AgentViews, the interface through which the game state drives the 3D world.
#pragma once

#include "Client/AgentViews.h"

AgentViews& AvGetViewsOnMap();       // for use while a map is loaded
AgentViews& AvGetViewsWithoutMap();  // for use without a map: handles only composites and the music
