// A slot of a skill bar, and the rules for putting skills into it.
#pragma once

#include "Ui/Game/Skills/GmSkills.h"

FrameProcedure GmSkBarSlotProc;  // the frame's id is the index of the slot; has the bar's styles
constexpr CtlMessage<void(AgentId)> SkSlotSetAgent{64};

// Puts a skill on the bar, and takes off the skills that can't be combined with it. Does nothing if the agent doesn't
// have the skill.
void GmSkBarSlotPlaceSkill(AgentId agent, uint32_t slot, uint32_t skill);

// What a click on a skill bar or on an effect's icon tells the party while the player holds the report key: the first
// argument of ChCliCallOut.
enum GmSkReport : uint32_t {
    kReportArea = 4,
    kReportCounter = 6,
    kReportMorale = 7,
    kReportFavor = 8,
    kReportSkillBar = 9,
};
