// What a skill needs: the marks in the corners of its picture show which target and which weapon.
#pragma once

#include "Client/Agent/Agent.h"

struct SkNeeds {  // each enum numbers the cells of one picture file
    enum SkillKind : uint32_t { kLead, kOffHand, kBlessing, kDual, kCurse, kWeaponSpell, kNoKind };
    enum Target : uint32_t { kAfterLead, kAfterOffHand, kBlessed, kAfterDual, kCursed, kAnyTarget };
    enum Weapon : uint32_t { kBow, kSword, kHammer, kAxe, kDaggers, kMelee, kSpear, kRanged, kScythe, kAnyWeapon };

    SkillKind skillKind = kNoKind;  // of the skill itself
    Target target = kAnyTarget;
    Weapon weapon = kAnyWeapon;
    bool isUnmet = false;
    bool operator==(const SkNeeds&) const = default;
};
// If `onlyUnmet` is true, leaves out what the owner's target and weapon provide now. Otherwise, there is no mark for
// the weapon.
SkNeeds SkGetTargetAndWeaponNeeds(uint32_t skill, AgentId owner, bool onlyUnmet);
uint32_t SkGetInventoryId(AgentId owner);  // 0: none
