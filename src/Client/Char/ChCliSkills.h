// What characters can do, and what is done to them: professions and attributes, skill bars, the skills that the own
// character has, and effects. Changes that the player asks for show at once; the server's answer then settles them.
#pragma once

#include <optional>

#include "Client/Char/ChCli.h"

// Professions; kConstProfessions while they are unknown.
uint32_t ChCliGetPrimaryProfession(AgentId agent);
uint32_t ChCliGetSecondaryProfession(AgentId agent);
uint32_t ChCliGetSecondaryProfessionBits(AgentId agent);  // those that it may take
bool ProfessionGetFlag(AgentId agent);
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
    int32_t rank;      // with bonuses
    int32_t refund;    // for lowering it
    int32_t cost;      // for raising it; -1: it can't be raised
};
const AttribEntry& ChCliAttribGet(AgentId agent, uint32_t attribute);  // all 0 if it hasn't got it
const AttribEntry* ChCliAttribEnumNext(AgentId agent, uint32_t& cursor);
int32_t ChCliAttribGetPoints(AgentId agent);  // not spent
int32_t ChCliAttribGetPointTotal(AgentId agent);

void ChCliAttribIncrease(AgentId agent, uint32_t attribute);  // nothing happens if it can't be done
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

// The own character's skills. It can have one several times.
struct SkillCopy {
    uint32_t skill;  // 0: none
    uint32_t copy;   // from 0
    auto operator<=>(const SkillCopy&) const = default;
};
struct SkillOwned {
    uint32_t skill, count;
};
uint32_t ChCliSkillOwnedCount(uint32_t skill);
std::optional<SkillOwned> ChCliSkillOwnedEnumNext(uint32_t& cursor);
uint32_t ChCliSkillEnumPlayerSkills(uint32_t campaign, uint32_t profession, uint32_t& cursor);  // all there are

constexpr UiEventCode<SkillCopy> kChCliSkillGained{0x10000051};
constexpr UiEventCode<uint32_t> kChCliSkillReplaced{0x10000054};  // by this one
constexpr UiEventCode<> kChCliSkillsOwnedSet{0x1000005F};
constexpr UiEventCode<SkillCopy> kChCliSkillLost{0x10000060};

// The bars of the own character and its heroes. Agent 0 is the own one, unless the server has made a bar under 0.
SkillCopy ChCliGetSkillBarSkill(AgentId agent, uint32_t slot);
uint32_t ChCliSkillBarGetAdrenaline(AgentId agent, uint32_t slot);
bool ChCliSkillBarSlotIsOff(AgentId agent, uint32_t slot);      // a hero is not to use it
bool ChCliSkillBarSlotIsPending(AgentId agent, uint32_t slot);  // a use of it waits for the server
bool ChCliSkillBarSlotIsActive(AgentId agent, uint32_t slot);   // it is being activated
// In ms, and at least 1 until the server says that it is ready.
constexpr uint32_t kSkillDisabled = 0x7FFFFFFF;
uint32_t ChCliSkillBarRechargeRemaining(AgentId agent, uint32_t slot);

void ChCliSkillBarRequestSlot(AgentId agent, uint32_t slot, SkillCopy skill);    // in towns only
void ChCliSkillBarRequestLoad(AgentId agent, std::span<const uint32_t> skills);  // as this
void ChCliSkillBarRequestMove(AgentId agent, uint32_t slot, uint32_t otherSlot);

// In the field only. The first is for the own character; the others have a hero use a skill, or leave it.
bool ChCliUseSkill(AgentId agent, uint32_t slot, AgentId target, bool isCalledOut);
void ChCliSkillRequestUseOn(AgentId hero, uint32_t slot, AgentId target);
void ChCliSkillRequestUse(AgentId hero, uint32_t slot);
bool ChCliSkillTargetTest(uint32_t targetKind, AgentId agent);  // a SkillTarget

struct ChCliAdrenalineGain {
    AgentId agent;
    float amount;
};
struct ChCliSlotSwitched {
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
    float secondsLeft, seconds;  // infinite: it is disabled
};
constexpr UiEventCode<ChCliAdrenalineGain> kChCliAdrenalineGained{0x10000058};
constexpr UiEventCode<AgentId> kChCliAdrenalineChanged{0x10000059};
constexpr UiEventCode<ChCliSlotSwitched> kChCliSlotSwitched{0x1000005A};
constexpr UiEventCode<ChCliSkillState> kChCliSkillPending{0x1000005B};
constexpr UiEventCode<ChCliSkillState> kChCliSkillActive{0x1000005C};
constexpr UiEventCode<ChCliSkillRecharge> kChCliSkillRecharging{0x1000005D};
constexpr UiEventCode<AgentId> kChCliSkillBarChanged{0x1000005E};

// Effects: those that an agent keeps up on others, and those that lie on it.
struct BuffSourceEntry {
    uint32_t skill;
    int32_t value;
    uint32_t buff;
    AgentId target;
};
struct BuffTargetEntry {
    uint32_t skill;
    int32_t value;
    uint32_t buff;
    AgentId source;    // 0: it is timed
    float seconds;     // from the start
    uint32_t startMs;  // by TimeGetMs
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
    int32_t value;
    float seconds;
};
constexpr UiEventCode<ChCliBuffAdded<BuffTargetEntry>> kChCliBuffTargetAdded{0x10000055};
constexpr UiEventCode<ChCliBuffExtended> kChCliBuffTargetExtended{0x10000056};
constexpr UiEventCode<uint32_t> kChCliBuffTargetRemoved{0x10000057};
constexpr UiEventCode<ChCliBuffAdded<BuffSourceEntry>> kChCliBuffSourceAdded{0x10000062};
constexpr UiEventCode<ChCliAgentValue> kChCliBuffSourceRemoved{0x10000063};
