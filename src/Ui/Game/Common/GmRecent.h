// The maps and skills that the player has met last. The help guide offers articles about them.
#pragma once

#include <vector>

#include "Client/Mission/MsCli.h"

struct GmRecentMission {
    uint32_t map;
    InstanceType instanceType;
    bool operator==(const GmRecentMission&) const = default;
};
struct GmRecent {  // the latest first
    std::vector<GmRecentMission> missions;
    std::vector<uint32_t> skills;
};
const GmRecent& GmHelpGuideGetRecent();
void GmHelpGuideNoteMission(uint32_t map, InstanceType instanceType);
void GmHelpGuideNoteSkill(uint32_t skill);
constexpr UiEventCode<> kGmRecentMissionsChanged{0x10000192}, kGmRecentSkillsChanged{0x10000193};

// A hint has appeared, and windows point at what it is about. The record is its kind.
constexpr UiEventCode<uint32_t> kGmHintAppeared{0x10000198};
constexpr uint32_t kGmHintFirstSkillSlot = 6;
