// The lower part of the deck builder. It shows an agent's skill bar, below all skills that the agent can put there; or
// else descriptions of the skills on the bar.
#pragma once

#include <vector>

#include "Ui/Controls/Skill/GmCtlSkList.h"

FrameProcedure GmDeckPanelProc;
FrameProcedure GmDeckDescPanelProc;
constexpr CtlMessage<void(AgentId)> DeckSetAgent{64};

std::vector<uint32_t> GmDeckGetPool(AgentId agent, const SkSealedDeck& deck);  // each as many times as the agent has it
CodedString GmDeckGetAgentName(AgentId agent);
