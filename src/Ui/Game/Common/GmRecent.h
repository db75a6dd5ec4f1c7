// The maps and skills that the player came across most recently. The help guide offers articles about them.
#pragma once

#include <vector>

#include "Client/Mission/MsCli.h"

struct GmRecentMap {
    uint32_t map;
    InstanceType instanceType;
    bool operator==(const GmRecentMap&) const = default;
};
struct GmRecentMapsAndSkills {  // the most recent first
    std::vector<GmRecentMap> maps;
    std::vector<uint32_t> skills;
};
const GmRecentMapsAndSkills& GmGetRecentMapsAndSkills();
// These put a map or a skill first in its list.
void GmHelpGuideNoteMission(uint32_t map, InstanceType instanceType);
void GmHelpGuideNoteSkill(uint32_t skill);
constexpr UiEventCode<> kGmRecentMapsChanged{0x10000192}, kGmRecentSkillsChanged{0x10000193};

// A hint has appeared, and windows highlight what it is about. The data is the hint's kind.
constexpr UiEventCode<uint32_t> kGmHintAppeared{0x10000198};
constexpr uint32_t kGmHintFirstSkillSlot = 6;  // the kind for the skill bar's first slot; the other slots follow
