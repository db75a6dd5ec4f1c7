#include "Ui/Controls/Skill/GmSkNeeds.h"

#include "Client/Char/ChCliHeroes.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstSkill.h"
#include "View/Agent/AvApi.h"

namespace {

enum ComboState : uint32_t { kNoCombo, kLeadAttack, kOffHandAttack, kDualAttack };  // of skills and of targets

// The bits of SkillRecord::neededOnTarget. If a skill has several, only the first mark is shown.
constexpr struct {
    uint32_t bit;
    SkNeeds::Target mark;
    uint32_t comboState, status;  // the target must have either this combo state or this status; the other one is 0
} kConditions[] = {{0x02, SkNeeds::kAfterLead, kLeadAttack, 0},
                   {0x04, SkNeeds::kAfterOffHand, kOffHandAttack, 0},
                   {0x01, SkNeeds::kAfterDual, kDualAttack, 0},
                   {0x08, SkNeeds::kBlessed, kNoCombo, kStatusBlessed},
                   {0x10, SkNeeds::kCursed, kNoCombo, kStatusCursed}};

// If a skill allows several weapons, the first row that it allows in full is shown.
constexpr std::pair<uint32_t, SkNeeds::Weapon> kWeaponMarks[] = {
    {kSkillWeaponsMelee, SkNeeds::kMelee},    {kSkillWeaponsRanged, SkNeeds::kRanged},
    {kSkillWeaponAxe, SkNeeds::kAxe},         {kSkillWeaponBow, SkNeeds::kBow},
    {kSkillWeaponDaggers, SkNeeds::kDaggers}, {kSkillWeaponHammer, SkNeeds::kHammer},
    {kSkillWeaponScythe, SkNeeds::kScythe},   {kSkillWeaponSpear, SkNeeds::kSpear},
    {kSkillWeaponSword, SkNeeds::kSword}};

SkNeeds::SkillKind GetSkillKind(const SkillRecord& skill) {
    switch (skill.comboState) {
        case kLeadAttack: return SkNeeds::kLead;
        case kOffHandAttack: return SkNeeds::kOffHand;
        case kDualAttack: return SkNeeds::kDual;
    }
    switch (skill.type) {
        case kSkillTypeCurse: return SkNeeds::kCurse;
        case kSkillTypeBlessing: return SkNeeds::kBlessing;
        case kSkillTypeWeaponSpell: return SkNeeds::kWeaponSpell;
    }
    return SkNeeds::kNoKind;
}

SkNeeds::Target GetTargetMark(uint32_t conditions) {
    for (const auto& condition : kConditions)
        if (conditions & condition.bit) return condition.mark;
    return SkNeeds::kAnyTarget;
}

uint32_t GetTargetsConditions() {
    const AgentId target = AvSelectGetTarget();
    if (!AvAgentIsValid(target)) return 0;
    const uint32_t allegiance = AvGetAllegiance(target);
    const bool canBeAttacked = allegiance == kAllegianceAnimal || allegiance == kAllegianceHostile;
    if (!canBeAttacked) return 0;
    uint32_t bits = 0;
    for (const auto& condition : kConditions) {
        const bool isMet = condition.status ? (AvGetAgentFlags(target) & condition.status) != 0
                                            : AvGetAgentComboState(target) == condition.comboState;
        if (isMet) bits |= condition.bit;
    }
    return bits;
}

SkNeeds::Weapon GetWeaponMark(uint32_t weapons) {
    for (const auto& [bits, mark] : kWeaponMarks)
        if ((weapons & bits) == bits) return mark;
    return SkNeeds::kAnyWeapon;
}

uint32_t GetHeldWeaponBit(AgentId owner) {
    const uint32_t inventory = SkGetInventoryId(owner);
    const uint32_t weapon = inventory ? ItCliGetEquippedItemId(inventory, kEquipMainHand) : 0;
    return weapon ? ConstSkillGetWeaponBit(ItCliItemGetInfo(weapon).type) : 0;
}

}  // namespace

uint32_t SkGetInventoryId(AgentId owner) {
    if (owner == ChCliGetOwnAgentId()) return ItCliInventoryExists() ? ItCliInventoryGetOwner() : 0;
    const HeroEntry* hero = ChCliHeroFindByAgent(owner);
    return hero && ItCliHasInventory(hero->inventory) ? hero->inventory : 0;
}

SkNeeds SkGetTargetAndWeaponNeeds(uint32_t id, AgentId owner, bool onlyUnmet) {
    if (!id) return {};
    const SkillRecord& skill = ConstSkillGet(id);
    SkNeeds needs = {.skillKind = GetSkillKind(skill)};
    if (!owner) return needs;
    if (skill.neededOnTarget && owner == ChCliGetOwnAgentId()) {
        const uint32_t met = onlyUnmet ? GetTargetsConditions() : 0;
        // GetTargetMark shows the skill's first condition, even if the target meets that one and lacks another.
        if (skill.neededOnTarget & ~met) needs.target = GetTargetMark(skill.neededOnTarget);
    }
    if (!onlyUnmet) return needs;
    if (skill.weapons && !MsCliIsObserving() && !(skill.weapons & GetHeldWeaponBit(owner)))
        needs.weapon = GetWeaponMark(skill.weapons);
    needs.isUnmet = needs.target != SkNeeds::kAnyTarget || needs.weapon != SkNeeds::kAnyWeapon;
    return needs;
}
