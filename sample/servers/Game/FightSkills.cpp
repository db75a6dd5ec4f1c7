// The part of Fight.h that uses skills: the player's, and those of foes. Their effects are computed from the table from
// which the client describes skills, so the numbers match.
#include <algorithm>

#include "Const/ConstSkill.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Party.h"
#include "sample/servers/Game/PlayerBasics.h"
#include "sample/servers/Game/Skills.h"

namespace {

using namespace GameMessages;

// What the messages kEvent and kAmount can report.
constexpr uint32_t kEffect = 20, kSkillHits = 46, kAtOnce = 48, kSkillStops = 49, kCastBreaks = 59;
constexpr uint32_t kCastTime = 61, kEnergySpent = 62;

// The place in SkillRecord::effects of the one that appears on the target. Clients show the first, on the skill's user,
// by themselves.
constexpr size_t kOnTarget = 1;

// Returns how far around its target the skill hurts opponents, or 0.
float SplashRadiusOf(const SkillRecord& skill) { return skill.ranges[0]; }

// Finds a skill that players can have. Returns null for any other skill.
const SkillRecord* FindSkill(uint32_t skill) {
    return skill < kConstSkills && ConstSkillGet(skill).IsForPlayers() ? &ConstSkillGet(skill) : nullptr;
}

float ValueAt(uint32_t rank, const SkillScale& scale) {
    return float(ConstSkillScaleValue(rank, scale.atRank0, scale.atRank15));
}

}  // namespace

bool Fight::CanUseDuringAction(uint32_t id) {
    const SkillRecord* skill = FindSkill(id);
    return skill && ConstSkillTypeKeepsAction(skill->type);
}

// The client shows a skill as pending until it hears that the use is over. So every call has to lead to
// Skills::Recharge or Refuse.
void Fight::Want(uint32_t id, uint32_t copy, uint32_t target) {
    Skills& skills = m_player.Get<Skills>();
    const SkillRecord* skill = FindSkill(id);
    if (!skill || m_own.health <= 0) return skills.Refuse(id, copy);
    if (skill->targetKind == kSkillOnDeadMember) {
        // The target is the selected member of the party, or else the nearest.
        std::vector<Player*> fallen = m_player.Get<Party>().OtherMembersInMap();
        std::erase_if(fallen, [](const Player* other) { return !other->Get<Fight>().HasFallen(); });
        if (fallen.empty()) return skills.Refuse(id, copy);
        const auto distance = [&](const Player* other) {
            const bool isSelected = other->number == target;
            return isSelected ? -1 : Distance(other->place, m_player.place);  // -1: before all others
        };
        const Player* chosen = *std::ranges::min_element(fallen, {}, distance);
        target = chosen->number;
    }
    const bool isAimed = skill->targetKind == kSkillOnFoe;
    const bool helps =
        (skill->targetKind == kSkillOnFriend || skill->targetKind == kSkillOnDeadMember) && PlayerWith(target);
    // Foes with lower numbers belong to scenes, which show what the skill does to them. Here, the skill only has to
    // recharge.
    if (isAimed && target < kFirstFoe) return skills.Recharge(id, copy, skill->rechargeSeconds);
    if (isAimed && !LivingFoe(target)) return skills.Refuse(id, copy);
    if (m_wanted) skills.Refuse(m_wanted->skill->id, m_wanted->copy);
    m_wanted = Use{skill, copy, isAimed || helps ? target : m_own.agent};
    if (skill->type == kSkillTypeAttack) m_own.target = target;
}

bool Fight::CanUse(const Use& use, const Fighter& target) {
    const SkillRecord& skill = *use.skill;
    const Item* weapon = m_player.Get<Bags>().Wielded();
    const uint32_t held = weapon ? ConstSkillGetWeaponBit(weapon->kind->type) : 0;
    const bool fitsWeapon = !skill.weapons || skill.weapons & held;
    const bool fitsTarget = skill.targetKind != kSkillOnDeadMember || target.health <= 0;
    const bool hasEnergy = float(ConstSkillGetEnergyCost(skill.energyIndex)) <= m_energy;
    return fitsWeapon && fitsTarget && hasEnergy && skill.adrenaline <= m_adrenaline[skill.id] &&
           !m_player.Get<Skills>().IsRecharging(skill.id, use.copy);
}

void Fight::BeginToUse() {
    m_using = std::exchange(m_wanted, std::nullopt);
    const SkillRecord& skill = *m_using->skill;
    const auto energy = float(ConstSkillGetEnergyCost(skill.energyIndex));
    const bool isCast = skill.activationSeconds > 0;
    m_energy -= energy;
    Send(Message(kSkillActive).U32(m_own.agent).U16(skill.id).U32(m_using->copy));
    if (energy > 0) TellAmount(kEnergySpent, m_own, 0, -energy / kPlayersEnergy);
    if (isCast) TellAmount(kCastTime, m_own, 0, skill.activationSeconds);
    const uint32_t event = skill.type == kSkillTypeAttack ? kUsesSkill : isCast ? kCasts : kAtOnce;
    Tell(event, m_own, m_using->target, skill.id);
    // Fallen players come back at the map's start after a while, but not before the skill has been used on them.
    if (skill.targetKind == kSkillOnDeadMember) {
        int32_t& restMs = Find(m_using->target)->restMs;
        restMs = std::max(restMs, m_own.restMs);
    }
}

void Fight::Finish(const Use& use) {
    const SkillRecord& skill = *use.skill;
    if (skill.type == kSkillTypeAttack)
        Tell(kSkillHits, m_own);
    else if (skill.activationSeconds > 0)
        Tell(kCastEnds, m_own);
    Send(Message(kSkillInactive).U32(m_own.agent));
    m_player.Get<Skills>().Recharge(skill.id, use.copy, skill.rechargeSeconds);
    Fighter* target = Find(use.target);
    if (!target) return;

    const uint32_t rank = m_player.Get<Skills>().Rank(skill.attribute);
    const Place place = PlaceOf(*target);
    if (skill.id == kTurningTide) {
        for (const Player* member : m_player.Get<Party>().MembersInMap())
            if (Fighter* fighter = Find(member->number)) Affect(*fighter, skill, rank);
    } else {
        Affect(*target, skill, rank);
    }
    for (Foe& other : Foes())
        if (&other != target && other.health > 0 && Distance(PlaceOf(other), place) < SplashRadiusOf(skill))
            Hurt(other, m_own, ValueAt(rank, skill.scaleA), skill.id);

    // The skill uses up its own adrenaline, and as much of the others' as one strike brings.
    if (!skill.adrenaline) return;
    for (auto& [carried, adrenaline] : m_adrenaline)
        adrenaline = carried == skill.id ? 0 : adrenaline - std::min(adrenaline, kStrikeAdrenaline);
    Send(Message(kAdrenalineSpent).U32(m_own.agent).U16(skill.id).U32(use.copy));
}

// Applies the skill to one of its targets.
void Fight::Affect(Fighter& target, const SkillRecord& skill, uint32_t rank) {
    const bool lasts = skill.scaleB.atRank0 != 0;  // only lasting effects have a second scale
    const float amount = lasts ? 0 : ValueAt(rank, skill.scaleA);
    if (skill.effects[kOnTarget] != kEffectNone) Tell(kEffect, target, m_own.agent, skill.effects[kOnTarget]);
    if (lasts) AddLastingEffect(target, skill, rank);
    if (Foe* foe = LivingFoe(target.agent)) {
        if (skill.type == kSkillTypeAttack)
            Strike(*foe, amount, skill.id);
        else
            Hurt(*foe, m_own, amount, skill.id);
    } else if (skill.targetKind == kSkillOnDeadMember) {
        Fight& fallen = *PlayerWith(target.agent);
        if (fallen.HasFallen()) fallen.Revive(fallen.m_player.place);
    } else if (!lasts && !SplashRadiusOf(skill)) {  // a skill with a radius only hurts the foes around its target
        Heal(target, m_own.agent, amount, skill.id);
    }
}

// Gives `target` a lasting effect: scaleA is its duration in seconds, scaleB its strength. If the target already has
// the effect for a longer time, nothing changes.
void Fight::AddLastingEffect(Fighter& target, const SkillRecord& skill, uint32_t rank) const {
    constexpr uint32_t kSaltInTheWound = 200, kItsRank = 8;
    float seconds = ValueAt(rank, skill.scaleA);
    const Item* weapon = m_player.Get<Bags>().Wielded();
    if (skill.id == kDeepCut && weapon && weapon->Find(kLineSkill).low == kSaltInTheWound)
        seconds += ValueAt(kItsRank, ConstSkillGet(kSaltInTheWound).scaleA);
    const auto ms = int32_t(seconds * 1000);
    Effect& effect = target.effects[skill.id];
    if (ms < effect.leftMs) return;
    const bool isNew = !effect.leftMs;
    effect = {ms, ValueAt(rank, skill.scaleB)};
    const Fight* player = PlayerWith(target.agent);
    if (!player) return;
    Bytes message =
        isNew ? Message(kBuffAdded).U32(target.agent).U16(skill.id) : Message(kBuffExtended).U32(target.agent);
    player->Send(message.U32(rank).U32(kFirstEffectId + skill.id).Float(seconds));
}

void Fight::BreakOffAction() {
    if (m_using) {
        Tell(m_using->skill->type == kSkillTypeAttack ? kSkillStops : kCastBreaks, m_own);
        Send(Message(kSkillInactive).U32(m_own.agent));
    }
    for (std::optional<Use>* use : {&m_using, &m_wanted})
        if (const auto over = std::exchange(*use, std::nullopt))
            m_player.Get<Skills>().Refuse(over->skill->id, over->copy);
    if (std::exchange(m_own.target, 0)) Tell(kStops, m_own);
    m_own.blowMs = 0;
    m_steppedAsideAtFoe = 0;
}

void Fight::HealPlayer(uint32_t healer) {
    const SkillRecord& mend = ConstSkillGet(kMend);
    Tell(kEffect, m_own, healer, mend.effects[kOnTarget]);
    Heal(m_own, healer, ValueAt(0, mend.scaleA), kMend);
}

// The opponents have until the end of the cast to get out of its reach.
void Fight::BeginFoesSkill(Foe& foe, uint32_t id) const {
    const SkillRecord& skill = ConstSkillGet(id);
    Tell(kCasts, foe, foe.agent, id);
    foe.skillInUse = &skill;
    foe.blowMs = std::max(int32_t(skill.activationSeconds * 1000), 1);  // with 0, the skill would never take effect
    foe.restMs = foe.blowMs + int32_t(skill.aftercastSeconds * 1000);
}

void Fight::FinishFoesSkill(Foe& foe) const {
    const SkillRecord& skill = *std::exchange(foe.skillInUse, nullptr);
    foe.blows = 0;
    Tell(kCastEnds, foe);
    Tell(kEffect, foe, foe.agent, skill.effects[kOnTarget]);
    for (const Player* opponent : OpponentsOf(foe)) {
        Fight& fight = opponent->Get<Fight>();
        const bool isReached = Distance(opponent->place, PlaceOf(foe)) < SplashRadiusOf(skill);
        if (isReached && fight.m_own.health > 0) fight.HurtPlayer(foe, ValueAt(0, skill.scaleA), skill.id);
    }
}
