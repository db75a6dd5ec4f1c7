// Where the interface writes what stands over an agent.
#pragma once

#include "Engine/Agent/Agent.h"

float AvGetAgentNameHeight(AgentId agent);  // above its feet: clear of its head and of its health bar
