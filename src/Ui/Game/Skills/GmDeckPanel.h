// The lower part of the deck builder. It shows either an agent's skill bar and all skills that can go there, or
// descriptions of the skills on the bar.
#pragma once

#include <vector>

#include "Ui/Controls/Skill/GmCtlSkList.h"

FrameProcedure GmDeckPanelProc;
FrameProcedure GmDeckDescPanelProc;
constexpr CtlMessage<void(AgentId)> DeckSetAgent{64};

// Returns the skills that the agent can put on the bar, each as many times as the agent has it.
std::vector<uint32_t> GmDeckGetSkillsForBar(AgentId agent, const SkSealedDeck& sealedDeckOrNone);
CodedString GmDeckGetNameOrUnknown(AgentId agent);
