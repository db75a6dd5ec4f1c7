// The tooltip of a skill: its name, what it costs, and its description.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Frame/FrTypes.h"

struct GmTipSkill {
    // For a hero's skill, the tooltip has a line on how to disable or enable it.
    enum Hero : uint32_t { kNoHero, kHeroUsesIt, kHeroIgnoresIt };
    enum Mode : uint32_t { kAtAgentsRank, kAtAllRanks, kAtRank };

    uint32_t skill;
    Hero hero = kNoHero;
    Mode mode = kAtAllRanks;
    AgentId agent = 0;  // for kAtAgentsRank
    uint32_t rank = 0;  // for kAtRank
};
FrameProcedure GmTipSkillProc;  // the creation parameter points to a GmTipSkill

void GmTipSkillSet(HFrame owner, const GmTipSkill& tip);  // skill 0: no tooltip
void GmTipSkillSet(HFrame owner, uint32_t skill, AgentId agent = 0);
