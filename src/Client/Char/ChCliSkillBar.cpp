// The skill bars of the player's character and its heroes, and the use of skills.
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"

namespace {

using namespace MsgTable;

constexpr uint32_t kStrikeAdrenaline = 25;
constexpr float kAdrenalineSeconds = 25;  // after this time without a strike, the adrenaline is lost
constexpr uint32_t kNeverReady = 0xFFFFFFFF;

SkillBar* BarOf(AgentId agent) { return ServiceFind(ChCliMap().bars, agent); }

// Finds a bar for the interface, where agent 0 stands for the player's character.
SkillBar* BarForUi(AgentId agent, uint32_t slot = 0) {
    EdCheck(slot < kSkillBarSlots);
    if (agent == 0 && !BarOf(0)) agent = ChCliGetOwnAgentId();
    return BarOf(agent);
}
SkillBarSlot SlotForUi(AgentId agent, uint32_t slot) {
    const SkillBar* bar = BarForUi(agent, slot);
    return bar ? bar->slots[slot] : SkillBarSlot{};
}

SkillBarSlot* SlotWith(AgentId agent, SkillCopy skill) {
    SkillBar* bar = BarOf(agent);
    if (!bar) return nullptr;
    auto found = std::ranges::find(bar->slots, skill, &SkillBarSlot::skill);
    return found == bar->slots.end() ? nullptr : &*found;
}

// Skills can be changed in towns, and also while the server has turned the agents' views off.
bool MayRearrange() { return ChCliIsInTown() || ChCliMap().isWithoutViews; }

void SkillPreloadEffects(uint32_t skill) {
    if (!skill) return;
    for (uint32_t effect : ConstSkillGet(skill).effects)
        if (effect < kConstEffects && MsCliGetEffectFile(effect))
            Views().AvPreloadModelFile(MsCliGetEffectFile(effect));
}

uint32_t RechargeEnd(float seconds) {
    if (seconds == 0) return 0;
    const uint32_t end = TimeGetMs() + uint32_t(std::llround(double(seconds) * 1000));
    const bool hasOtherMeaning = end == 0 || end == kNeverReady;
    return hasOtherMeaning ? 1 : end;  // 1 or 2 ms later
}

void SkillPendingAdd(SkillBar& bar, SkillCopy skill) {
    if (++bar.pendingUses[skill] == 1)
        FrameBroadcast(kChCliSkillPending, {.agent = bar.agent, .skill = skill, .isOn = true});
}

void OnBar(AgentId agent, std::span<const uint32_t> skills, std::span<const uint32_t> copies, uint32_t isNew) {
    if (!GameMsgRequire(std::ranges::all_of(skills, Skill::Accepts)) || (!isNew && !BarOf(agent))) return;
    SkillBar& bar = ChCliMap().bars[agent];
    const auto old = std::exchange(bar.slots, {});
    bar.agent = agent;
    bar.activeSlot.reset();
    for (size_t i = 0; i < skills.size(); ++i) {
        const SkillCopy skill = {skills[i], i < copies.size() ? copies[i] : 0};
        auto known = std::ranges::find(old, skill, &SkillBarSlot::skill);
        const bool isKept = !isNew && known != old.end();
        bar.slots[i] = isKept ? *known : SkillBarSlot{skill};
        bar.slots[i].isOff = false;  // even if the slot's other values are kept
        if (ChCliIsInField()) SkillPreloadEffects(skill.skill);
    }
    FrameBroadcast(kChCliSkillBarChanged, agent);
}

void OnSlot(AgentId agent, uint32_t slot, uint32_t skill, uint32_t copy) {
    SkillBar* bar = BarOf(agent);
    if (!bar) return;
    bar->slots[slot] = {.skill = {skill, copy}, .isOff = bar->slots[slot].isOff};
    if (ChCliIsInField()) SkillPreloadEffects(skill);
    FrameBroadcast(kChCliSkillBarChanged, agent);
}

void OnSlotToggled(AgentId agent, uint32_t slot, uint32_t isOff) {
    SkillBar* bar = BarOf(agent);
    if (!bar) return;
    bar->slots[slot].isOff = isOff;
    FrameBroadcast(kChCliSlotToggled, {agent, slot, bar->slots[slot].isOff});
}

void OnSlotsToggled(AgentId agent, uint32_t bits) {
    // Looks the bar up for each slot, because a listener of the previous slot's notice may have changed the bars.
    for (uint32_t slot = 0; BarOf(agent) && slot < kSkillBarSlots; ++slot) {
        const bool isOff = bits >> slot & 1;
        if (BarOf(agent)->slots[slot].isOff != isOff) OnSlotToggled(agent, slot, isOff);
    }
}

void OnActivationEnds(AgentId agent) {
    SkillBar* bar = BarOf(agent);
    if (!bar || !bar->activeSlot) return;
    const uint32_t slot = *std::exchange(bar->activeSlot, std::nullopt);
    FrameBroadcast(kChCliSkillActive, {.agent = agent, .skill = bar->slots[slot].skill, .isOn = false});
}

void OnActivation(AgentId agent, uint32_t skill, uint32_t copy) {
    const SkillBarSlot* slot = SlotWith(agent, {skill, copy});
    if (!slot) return;
    SkillBar& bar = *BarOf(agent);
    const auto index = uint32_t(slot - bar.slots.data());
    if (bar.activeSlot == index) return;
    OnActivationEnds(agent);
    bar.activeSlot = index;
    FrameBroadcast(kChCliSkillActive, {.agent = agent, .skill = {skill, copy}, .isOn = true});
}

// Called when the blow that brought the adrenaline has been shown.
void SkillBarAdrenalineCallback() {
    std::deque<AgentId>& queue = ChCliMap().adrenalineToShow;
    if (queue.empty()) return;
    SkillBar* bar = BarOf(queue.front());
    queue.pop_front();
    if (!bar) return;
    for (SkillBarSlot& slot : bar->slots) slot.shownAdrenaline = slot.adrenaline;
    FrameBroadcast(kChCliAdrenalineChanged, bar->agent);
}

void OnAdrenalineGain(AgentId agent, uint32_t amount) {
    SkillBar* bar = BarOf(agent);
    if (!bar) return;
    bool hasChanged = false;
    for (SkillBarSlot& slot : bar->slots) {
        const bool isReady = slot.skill.skill && !slot.rechargeEnd;
        const uint32_t cost = isReady ? ConstSkillGet(slot.skill.skill).adrenaline : 0;
        if (!cost) continue;
        const auto adrenaline = uint32_t(std::min<uint64_t>(cost, uint64_t(slot.adrenaline) + amount));
        if (Assign(slot.adrenaline, adrenaline)) hasChanged = true;
    }
    if (!hasChanged) return;
    FrameBroadcast(kChCliAdrenalineGained, {agent, kAdrenalineSeconds});
    ChCliMap().adrenalineToShow.push_back(agent);
    Views().AvDefer(SkillBarAdrenalineCallback);
}

void OnAdrenalineLost(AgentId agent) {
    SkillBar* bar = BarOf(agent);
    if (!bar) return;
    for (SkillBarSlot& slot : bar->slots) slot.adrenaline = slot.shownAdrenaline = 0;
    FrameBroadcast(kChCliAdrenalineChanged, agent);
}

void OnAdrenaline(AgentId agent, uint32_t skill, uint32_t copy, uint32_t value) {
    SkillBarSlot* slot = SlotWith(agent, {skill, copy});
    if (!GameMsgRequire(skill) || !slot) return;
    slot->adrenaline = slot->shownAdrenaline = value;
    FrameBroadcast(kChCliAdrenalineChanged, agent);
}

// Using a skill takes all of its own adrenaline, and one strike's worth from each other skill.
void OnAdrenalineSpent(AgentId agent, uint32_t skill, uint32_t copy) {
    if (!GameMsgRequire(skill) || !SlotWith(agent, {skill, copy})) return;
    for (SkillBarSlot& slot : BarOf(agent)->slots)
        for (uint32_t* value : {&slot.adrenaline, &slot.shownAdrenaline}) *value -= std::min(*value, kStrikeAdrenaline);
    OnAdrenaline(agent, skill, copy, 0);
}

// Ignores the player's character, whose uses ChCliUseSkill has counted already.
void OnUsePending(AgentId agent, uint32_t skill, uint32_t copy) {
    SkillBar* bar = BarOf(agent);
    if (bar && agent != ChCliGetOwnAgentId() && GameMsgRequire(HasRoom(bar->pendingUses)))
        SkillPendingAdd(*bar, {skill, copy});
}

void OnUseOver(AgentId agent, uint32_t skill, uint32_t copy) {
    SkillBar* bar = BarOf(agent);
    if (!bar) return;
    auto uses = bar->pendingUses.find({skill, copy});
    if (uses == bar->pendingUses.end())
        return LogPrintf(kLogProblem, "Pending skill %u copy %d not found", skill, copy);
    if (--uses->second) return;
    bar->pendingUses.erase(uses);
    FrameBroadcast(kChCliSkillPending, {.agent = agent, .skill = {skill, copy}, .isOn = false});
}

void BeginRecharge(AgentId agent, SkillCopy skill, uint32_t end, float seconds) {
    SkillBarSlot* slot = SlotWith(agent, skill);
    if (!slot) return;
    slot->adrenaline = 0;
    slot->rechargeEnd = end;
    if (std::exchange(slot->shownAdrenaline, 0)) FrameBroadcast(kChCliAdrenalineChanged, agent);
    FrameBroadcast(kChCliSkillRecharging, {agent, skill, seconds, seconds});
}

void OnRecharge(AgentId agent, uint32_t skill, uint32_t copy, uint32_t seconds) {
    BeginRecharge(agent, {skill, copy}, RechargeEnd(float(seconds)), float(seconds));
}

void OnDisabled(AgentId agent, uint32_t skill, uint32_t copy) {
    BeginRecharge(agent, {skill, copy}, kNeverReady, kAgInfinity);
}

void OnRechargeLeft(AgentId agent, uint32_t skill, uint32_t copy, uint32_t seconds, float secondsLeft) {
    SkillBarSlot* slot = SlotWith(agent, {skill, copy});
    if (!GameMsgRequire(secondsLeft >= 0) || !slot) return;
    slot->rechargeEnd = RechargeEnd(secondsLeft);
    FrameBroadcast(kChCliSkillRecharging, {agent, {skill, copy}, secondsLeft, float(seconds)});
}

// Posts nothing, because the windows count the time down themselves.
void OnReady(AgentId agent, uint32_t skill, uint32_t copy) {
    if (SkillBarSlot* slot = SlotWith(agent, {skill, copy})) slot->rechargeEnd = 0;
}

using Slot = Below<kSkillBarSlots, U8>;
constexpr MsgRecvDef kReceives[] = {
    R<100, OnSlotToggled, Agent, Slot, U8>,
    R<101, OnSlotsToggled, Agent, U8>,
    R<104, OnActivation, Agent, Skill, U32>,
    R<105, OnActivationEnds, Agent>,
    R<208, OnAdrenalineGain, Agent, U32>,
    R<209, OnAdrenalineLost, Agent>,
    R<210, OnAdrenaline, Agent, Skill, U32, U32>,
    R<211, OnAdrenalineSpent, Agent, Skill, U32>,
    R<218, OnSlot, Agent, Slot, Skill, U32>,
    R<219, OnBar, Agent, U32s<kSkillBarSlots>, U32s<kSkillBarSlots>, U8>,
    R<227, OnUseOver, Agent, Skill, U32>,
    R<228, OnUseOver, Agent, Skill, U32>,
    R<229, OnUsePending, Agent, Skill, U32>,
    R<230, OnRecharge, Agent, Skill, U32, Below<kSkillDisabled / 1000, U32>>,
    R<231, OnReady, Agent, Skill, U32>,
    R<232, OnDisabled, Agent, Skill, U32>,
    R<233, OnRechargeLeft, Agent, Skill, U32, U32, Real>,
};

bool IsInOwnParty(const CharAgent& character) {
    return OwnerIsPlayer(character.owner) ? PyCliPartyFindMemberByPlayer(kPartyOwn, OwnerNumber(character.owner))
                                          : PyCliPartyFindMemberByAgent(kPartyOwn, character.id);
}

}  // namespace

void ChCliSkillBarsRegister() { GameMsgJoin({}, kReceives); }

void SkillBarReplaceSkill(SkillCopy old, uint32_t skill) {
    SkillBar* bar = BarOf(ChCliGetOwnAgentId());
    if (!bar) return;
    for (SkillBarSlot& slot : bar->slots) {
        if (slot.skill == old)
            slot = {.skill = {skill, 0}, .isOff = slot.isOff};
        else if (slot.skill.skill == old.skill && slot.skill.copy > old.copy)
            --slot.skill.copy;  // renumbers the remaining copies
    }
    SkillPreloadEffects(skill);
    FrameBroadcast(kChCliSkillBarChanged, bar->agent);
}

SkillCopy ChCliGetSkillBarSkill(AgentId agent, uint32_t slot) { return SlotForUi(agent, slot).skill; }
uint32_t ChCliSkillBarGetAdrenaline(AgentId agent, uint32_t slot) { return SlotForUi(agent, slot).shownAdrenaline; }
bool ChCliSkillBarSlotIsOff(AgentId agent, uint32_t slot) { return SlotForUi(agent, slot).isOff; }

bool ChCliSkillBarSlotIsPending(AgentId agent, uint32_t slot) {
    const SkillBar* bar = BarForUi(agent, slot);
    return bar && bar->pendingUses.contains(bar->slots[slot].skill);
}

bool ChCliSkillBarSlotIsActive(AgentId agent, uint32_t slot) {
    const SkillBar* bar = BarForUi(agent, slot);
    return bar && bar->activeSlot == slot;
}

uint32_t ChCliSkillBarRechargeRemaining(AgentId agent, uint32_t slot) {
    const uint32_t end = SlotForUi(agent, slot).rechargeEnd;
    if (!end) return 0;
    if (end == kNeverReady) return kSkillDisabled;
    return uint32_t(std::max(int32_t(end - TimeGetMs()), 1));
}

void ChCliSkillBarRequestSlot(AgentId agent, uint32_t slot, SkillCopy skill) {
    SkillBar* bar = BarForUi(agent, slot);
    if (!bar || !MayRearrange()) return;
    CharMsgSend<95>(bar->agent, slot, skill.skill, skill.copy);
    bar->slots[slot] = {skill};  // also resets `isOff`
    FrameBroadcast(kChCliSkillBarChanged, bar->agent);
}

void ChCliSkillBarRequestLoad(AgentId agent, std::span<const uint32_t> skills) {
    SkillBar* bar = BarForUi(agent);
    if (!bar || !MayRearrange()) return;
    CharMsgSend<96>(bar->agent, skills);
    bar->slots = {};
    for (size_t i = 0; i < std::min(skills.size(), bar->slots.size()); ++i) {
        const auto copiesBefore = uint32_t(std::ranges::count(skills.first(i), skills[i]));
        bar->slots[i].skill = {skills[i], copiesBefore};
    }
    FrameBroadcast(kChCliSkillBarChanged, bar->agent);
}

// Doesn't ask MayRearrange, because players can change the order of their skills outside towns, too.
void ChCliSkillBarRequestMove(AgentId agent, uint32_t slot, uint32_t otherSlot) {
    SkillBar* bar = BarForUi(agent, std::max(slot, otherSlot));  // checks both slots at once
    if (!bar) return;
    const SkillCopy one = bar->slots[slot].skill, other = bar->slots[otherSlot].skill;
    if (one.skill && other.skill)
        CharMsgSend<97>(bar->agent, one.skill, one.copy, other.skill, other.copy);
    else if (one.skill)
        CharMsgSend<98>(bar->agent, one.skill, one.copy, otherSlot);
    else if (other.skill)
        CharMsgSend<98>(bar->agent, other.skill, other.copy, slot);
    std::swap(bar->slots[slot], bar->slots[otherSlot]);
    FrameBroadcast(kChCliSkillBarChanged, bar->agent);
}

bool ChCliUseSkill(AgentId agent, uint32_t slot, AgentId target, bool isCalledOut) {
    const SkillCopy skill = ChCliGetSkillBarSkill(agent, slot);
    CharAgent* own = CharAgentOwnAlive();
    if (!ChCliIsInField() || !own || !skill.skill || ChCliSkillBarRechargeRemaining(agent, slot)) return false;
    const SkillRecord& record = ConstSkillGet(skill.skill);
    if (record.type == kSkillTypeNone || record.type == kSkillTypePassive) return false;
    if (!ConstSkillTypeKeepsAction(record.type) && !(record.flags & kSkillKeepsAction))
        own->mover.CancelMoveAndFollowServer();
    SkillPendingAdd(*BarForUi(agent), skill);
    if (record.type == kSkillTypeAttack)
        CharMsgSend<43>(skill.skill, skill.copy, target, isCalledOut);
    else
        CharMsgSend<74>(skill.skill, skill.copy, target, isCalledOut);
    return true;
}

void ChCliSkillRequestUseOn(AgentId hero, uint32_t slot, AgentId target) {
    const SkillCopy skill = ChCliGetSkillBarSkill(hero, slot);
    if (BarOf(hero) && ChCliIsInField()) CharMsgSend<32>(hero, skill.skill, skill.copy, target);
}

void ChCliSkillRequestUse(AgentId hero, uint32_t slot) {
    const SkillCopy skill = ChCliGetSkillBarSkill(hero, slot);
    if (BarOf(hero) && ChCliIsInField()) CharMsgSend<33>(hero, skill.skill, skill.copy);
}

bool ChCliSkillTargetTest(uint32_t targetKind, AgentId agent) {
    const CharAgent* target = CharAgentFind(agent);
    if (!target || !CharAgentFind(ChCliGetOwnAgentId())) return false;
    const bool isAlive = !target->IsDead(), isOther = !target->IsOwn(), isPlayer = OwnerIsPlayer(target->owner);
    const bool isFriendly = ChCliAgentGetAllegiance(agent) != kAllegianceHostile;
    const uint32_t flags = ChCliAgentGetOwnerRecord(target->owner).flags;
    const PetRecord* pet = ChCliPetGetInfo(agent);
    switch (targetKind) {
        case kSkillOnSelf: return isAlive && !isOther;
        case kSkillOnAnybody: return isAlive;
        case kSkillOnOther: return isAlive && isOther;
        case kSkillOnFriend: return isAlive && isFriendly;
        case kSkillOnOtherFriend: return isAlive && isFriendly && isOther;
        case kSkillOnFoe:
        case kSkillOnFoeToo: return isAlive && !isFriendly;
        case kSkillOnDeadMember: return !isAlive && isOther && IsInOwnParty(*target);
        case kSkillOnOwnDeadPet: return !isAlive && pet && pet->owner == ChCliGetOwnAgentId();
        case kSkillOnBystander: return isAlive && flags & kCharBystander;
        case kSkillOnCorpse: return !isAlive && !(target->status & kStatusCorpseUsed) && flags & kCharLeavesCorpse;
        case kSkillOnPlayer: return isAlive && isPlayer;
        case kSkillOnOtherPlayer: return isAlive && isPlayer && isOther;
        case kSkillOnMinion: return isAlive && isFriendly && flags & kCharMinion;
        case kSkillOnDeadFriend: return !isAlive && isFriendly && isOther;
        case kSkillOnFriendlySpirit: return isAlive && isFriendly && flags & kCharSpirit;
        case kSkillOnSpirit: return isAlive && flags & kCharSpirit;
        default: return false;
    }
}
