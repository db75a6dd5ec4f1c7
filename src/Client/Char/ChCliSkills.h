// What characters can do, and which effects they are under: professions and attributes, skill bars, the skills that the
// player's character owns, and effects. Changes by the player take effect at once; the server's answer then confirms or
// corrects them.
#pragma once

#include <optional>

#include "Client/Char/ChCli.h"

// The professions of an agent. kConstProfessions: not known yet.
uint32_t ChCliGetPrimaryProfession(AgentId agent);
uint32_t ChCliGetSecondaryProfession(AgentId agent);
uint32_t ChCliGetSecondaryProfessionBits(AgentId agent);  // the professions that the agent may choose, as bits
bool ProfessionGetFlag(AgentId agent);                    // sent by the server with the professions
bool ProfessionHas(AgentId agent, uint32_t profession);

struct ChCliProfessions {
    AgentId agent;
    uint32_t primary, secondary;
};
constexpr UiEventCode<ChCliAgentValue> kChCliSecondaryBitsChanged{0x1000004D};
constexpr UiEventCode<ChCliProfessions> kChCliProfessionsChanged{0x1000004E};

// Attributes.
struct AttribEntry {
    uint32_t attribute;
    int32_t baseRank;  // bought with points
    int32_t rank;      // including bonuses
    int32_t refund;    // the points regained by lowering the rank
    int32_t cost;      // the points needed to raise the rank; -1: it can't be raised
};
const AttribEntry& ChCliAttribGet(AgentId agent, uint32_t attribute);  // all 0 if the agent doesn't have the attribute
const AttribEntry* ChCliAttribEnumNext(AgentId agent, uint32_t& cursor);
int32_t ChCliAttribGetPoints(AgentId agent);  // points that are still to be spent
int32_t ChCliAttribGetPointTotal(AgentId agent);

// These two do nothing if the rank can't be changed.
void ChCliAttribIncrease(AgentId agent, uint32_t attribute);
void ChCliAttribDecrease(AgentId agent, uint32_t attribute);
void ChCliAttribSetRanks(AgentId agent, std::span<const uint32_t> attributes, std::span<const uint32_t> ranks);

struct ChCliAttribChanged {
    AgentId agent;
    AttribEntry entry;
};
constexpr UiEventCode<ChCliAgentValue> kChCliAttribRemoved{0x1000002D};
constexpr UiEventCode<ChCliAgentValue> kChCliAttribPointsChanged{0x1000002E};
constexpr UiEventCode<ChCliAgentValue> kChCliAttribPointTotalChanged{0x1000002F};
constexpr UiEventCode<ChCliAttribChanged> kChCliAttribChanged{0x10000030};

// The skills that the player's character owns. It can own several copies of a skill.
struct SkillCopy {
    uint32_t skill;  // 0: none
    uint32_t copy;   // 0: the first copy
    auto operator<=>(const SkillCopy&) const = default;
};
struct SkillOwned {
    uint32_t skill, count;
};
uint32_t ChCliSkillOwnedCount(uint32_t skill);
std::optional<SkillOwned> ChCliSkillOwnedEnumNext(uint32_t& cursor);
// Goes through all skills for players, owned or not.
uint32_t ChCliSkillEnumPlayerSkills(uint32_t campaign, uint32_t profession, uint32_t& cursor);

constexpr UiEventCode<SkillCopy> kChCliSkillGained{0x10000051};
constexpr UiEventCode<uint32_t> kChCliSkillReplaced{0x10000054};  // the new skill
constexpr UiEventCode<> kChCliSkillsOwnedSet{0x1000005F};
constexpr UiEventCode<SkillCopy> kChCliSkillLost{0x10000060};

// The skill bars of the player's character and of its heroes. Agent 0 stands for the player's character, unless the
// server has sent a bar for agent 0 itself.
SkillCopy ChCliGetSkillBarSkill(AgentId agent, uint32_t slot);
uint32_t ChCliSkillBarGetAdrenaline(AgentId agent, uint32_t slot);
bool ChCliSkillBarSlotIsOff(AgentId agent, uint32_t slot);      // the player doesn't want the hero to use the skill
bool ChCliSkillBarSlotIsPending(AgentId agent, uint32_t slot);  // the server hasn't answered the latest use yet
bool ChCliSkillBarSlotIsActive(AgentId agent, uint32_t slot);   // the skill is being activated
// Returns the ms until the skill is ready, kSkillDisabled for a disabled skill, and 0 when the server says that it is
// ready.
constexpr uint32_t kSkillDisabled = 0x7FFFFFFF;
uint32_t ChCliSkillBarRechargeRemaining(AgentId agent, uint32_t slot);

void ChCliSkillBarRequestSlot(AgentId agent, uint32_t slot, SkillCopy skill);    // in towns only
void ChCliSkillBarRequestLoad(AgentId agent, std::span<const uint32_t> skills);  // in towns only
void ChCliSkillBarRequestMove(AgentId agent, uint32_t slot, uint32_t otherSlot);

// Using skills, in the field only. ChCliUseSkill is for the player's character (`agent` says whose bar has the skill),
// and ChCliSkillRequestUseOn for heroes.
bool ChCliUseSkill(AgentId agent, uint32_t slot, AgentId target, bool isCalledOut);  // false: not possible now
void ChCliSkillRequestUseOn(AgentId hero, uint32_t slot, AgentId target);
void ChCliSkillRequestUse(AgentId hero, uint32_t slot);         // makes a hero stop using the skill, despite its name
bool ChCliSkillTargetTest(uint32_t targetKind, AgentId agent);  // `targetKind`: a SkillTarget

struct ChCliAdrenalineGain {
    AgentId agent;
    float secondsLeft;  // until the adrenaline is lost
};
struct ChCliSlotToggled {
    AgentId agent;
    uint32_t slot;
    bool isOff;
};
struct ChCliSkillState {
    AgentId agent;
    SkillCopy skill;
    bool isOn;
};
struct ChCliSkillRecharge {
    AgentId agent;
    SkillCopy skill;
    float secondsLeft, seconds;  // infinite: the skill is disabled
};
constexpr UiEventCode<ChCliAdrenalineGain> kChCliAdrenalineGained{0x10000058};
constexpr UiEventCode<AgentId> kChCliAdrenalineChanged{0x10000059};
constexpr UiEventCode<ChCliSlotToggled> kChCliSlotToggled{0x1000005A};
constexpr UiEventCode<ChCliSkillState> kChCliSkillPending{0x1000005B};
constexpr UiEventCode<ChCliSkillState> kChCliSkillActive{0x1000005C};
constexpr UiEventCode<ChCliSkillRecharge> kChCliSkillRecharging{0x1000005D};
constexpr UiEventCode<AgentId> kChCliSkillBarChanged{0x1000005E};

// Effects, listed by source (the agent that maintains the effect) and by target (the agent that is under it).
struct BuffSourceEntry {
    uint32_t skill;
    int32_t level;
    uint32_t buff;  // the effect's id
    AgentId target;
};
struct BuffTargetEntry {
    uint32_t skill;
    int32_t level;
    uint32_t buff;     // the effect's id
    AgentId source;    // the agent that maintains the effect; 0: the effect is timed
    float seconds;     // the whole duration, if the effect is timed
    uint32_t startMs;  // when it began, by TimeGetMs
};
const BuffSourceEntry* ChCliBuffSourceEnumNext(AgentId agent, uint32_t& cursor);
const BuffTargetEntry* ChCliBuffTargetEnumNext(AgentId agent, uint32_t& cursor);

template <class Entry>
struct ChCliBuffAdded {
    AgentId agent;
    Entry entry;
};
struct ChCliBuffExtended {
    uint32_t buff;
    int32_t level;
    float seconds;
};
// These are posted for any agent, not only for the player's character.
constexpr UiEventCode<ChCliBuffAdded<BuffTargetEntry>> kChCliSufferedBuffAdded{0x10000055};
constexpr UiEventCode<ChCliBuffExtended> kChCliSufferedBuffExtended{0x10000056};
constexpr UiEventCode<uint32_t> kChCliSufferedBuffRemoved{0x10000057};
constexpr UiEventCode<ChCliBuffAdded<BuffSourceEntry>> kChCliCausedBuffAdded{0x10000062};
constexpr UiEventCode<ChCliAgentValue> kChCliCausedBuffRemoved{0x10000063};
