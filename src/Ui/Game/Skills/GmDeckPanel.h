// The lower part of the deck builder: an agent's bar above all skills that it may put there, or their descriptions.
#pragma once

#include <vector>

#include "Ui/Controls/Skill/GmCtlSkList.h"

FrameProcedure GmDeckPanelProc;
FrameProcedure GmDeckDescPanelProc;
constexpr CtlMessage<void(AgentId)> DeckSetAgent{64};

std::vector<uint32_t> GmDeckGetPool(AgentId agent, const SkSealedDeck& deck);  // each as often as it has it
CodedString GmDeckGetAgentName(AgentId agent);
