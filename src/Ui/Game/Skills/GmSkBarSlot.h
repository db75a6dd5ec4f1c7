// One of the eight slots of a skill bar, and the rules by which skills get into it.
#pragma once

#include "Ui/Game/Skills/GmSkills.h"

FrameProcedure GmSkBarSlotProc;  // its id is its place; with the bar's styles
constexpr CtlMessage<void(AgentId)> SkSlotSetAgent{64};

// Takes off the bar what can't stand beside it. Nothing happens if the agent hasn't got it.
void GmSkBarSlotPlaceSkill(AgentId agent, uint32_t slot, uint32_t skill);

// What the player says with the report key held: the first argument of ChCliCallOut.
enum GmSkReport : uint32_t {
    kReportArea = 4,
    kReportCounter = 6,
    kReportMorale = 7,
    kReportFavor = 8,
    kReportSkillBar = 9,
};
