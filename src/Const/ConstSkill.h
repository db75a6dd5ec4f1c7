// Skills: what they cost, what they are called, and which of them go together on a bar.
#pragma once

#include <array>

#include "Const/ConstChar.h"
#include "Const/ConstEffect.h"

constexpr uint32_t kConstSkills = 3410, kSkillNone = kConstSkills;
constexpr uint32_t kSkillBarSlots = 8;

enum SkillType : uint32_t {  // those of the 30 types that have rules of their own
    kSkillTypeNone = 0,
    kSkillTypeStance = 3,
    kSkillTypeCurse = 4,
    kSkillTypeBlessing = 6,
    kSkillTypeCondition = 8,
    kSkillTypeAttack = 14,
    kSkillTypeShout = 15,
    kSkillTypePlain = 16,
    kSkillTypePassive = 17,
    kSkillTypePetAttack = 20,
    kSkillTypeGlobal = 22,  // windows name this type after the skill's profession or title
    kSkillTypeWeaponSpell = 25,
    kSkillTypeChant = 27,
    kSkillTypes = 30,
};

enum SkillTarget : uint8_t {  // whom a skill can be used on; alive, unless the name says otherwise
    kSkillOnSelf = 0,
    kSkillOnAnybody = 1,
    kSkillOnOther = 2,
    kSkillOnFriend = 3,  // anybody who isn't hostile
    kSkillOnOtherFriend = 4,
    kSkillOnFoe = 5,
    kSkillOnDeadMember = 6,  // dead members of the player's party
    kSkillOnOwnDeadPet = 7,
    kSkillOnBystander = 9,  // characters with kCharBystander
    kSkillOnCorpse = 11,
    kSkillOnPlayer = 12,
    kSkillOnOtherPlayer = 13,
    kSkillOnMinion = 14,
    kSkillOnDeadFriend = 15,
    kSkillOnFoeToo = 16,  // the same as kSkillOnFoe
    kSkillOnFriendlySpirit = 18,
    kSkillOnSpirit = 19,
};

enum SkillFlags : uint32_t {
    kSkillOvercasts = 0x1,
    kSkillNeedsTouch = 0x2,
    kSkillElite = 0x4,  // only one fits on a bar
    kSkillHasHalfRange = 0x8,
    kSkillRepeatable = 0x10,       // can be in several slots of a bar
    kSkillTwoStateCast = 0x100,    // is cast with other animations, such as kCastTwoState
    kSkillStacks = 0x10000,        // if several items have this skill as a property, the effects add up
    kSkillDoesNotStack = 0x20000,  // without either flag, the items' texts don't mention it
    kSkillRestricted = 0x80000,    // at most three on a bar, and none where players fight each other
    kSkillIsPvpVersion = 0x400000,
    kSkillKeepsAction = 0x800000,  // the character doesn't stop to use it
};

enum SkillWeapons : uint32_t {  // weapons that an attack can be made with
    kSkillWeaponAxe = 0x01,
    kSkillWeaponBow = 0x02,
    kSkillWeaponStaff = 0x04,  // and wands
    kSkillWeaponDaggers = 0x08,
    kSkillWeaponHammer = 0x10,
    kSkillWeaponScythe = 0x20,
    kSkillWeaponSpear = 0x40,
    kSkillWeaponSword = 0x80,
    kSkillWeaponsRanged = kSkillWeaponBow | kSkillWeaponStaff | kSkillWeaponSpear,
    kSkillWeaponsMelee =
        kSkillWeaponAxe | kSkillWeaponDaggers | kSkillWeaponHammer | kSkillWeaponScythe | kSkillWeaponSword,
    kSkillWeaponsAll = kSkillWeaponsRanged | kSkillWeaponsMelee,
};

struct SkillScale {
    int32_t atRank0 = 0, atRank15 = 0;
};

struct SkillRecord {
    static constexpr uint8_t kNoOvercast = 99;
    static constexpr int32_t kUpkeep = 0x20000;          // scaleC.atRank0 of a skill that needs upkeep
    static constexpr uint32_t kNoRecharge = 0x7FFFFFFF;  // never ready again; 0: ready at once

    uint32_t id = 0;
    uint32_t campaign = 0;
    uint32_t type = 0;
    uint32_t flags = 0;
    uint32_t neededOnTarget = 0;  // conditions that the target must have, as bits; the skill's image shows them
    uint32_t weapons = 0;         // SkillWeapons; 0: the skill needs none
    uint8_t profession = 0;
    uint8_t attribute = kAttributeNone;
    uint8_t title = kTitleNone;         // the title whose rank scales the skill, instead of an attribute's rank
    uint32_t alternative = kSkillNone;  // its PvP version or, with kSkillIsPvpVersion, its usual one
    uint8_t comboState = 0;             // attacks that follow each other: 1 begins, 2 goes on, 3 ends; 0: none
    uint8_t targetKind = kSkillOnSelf;
    uint8_t trail = 0;         // the ConstStreak behind an attack's weapon or projectile
    uint8_t availability = 0;  // 1: players can have it
    uint8_t overcast = kNoOvercast;
    uint8_t energyIndex = 0;  // for ConstSkillGetEnergyCost
    uint8_t sacrifice = 0;
    uint16_t adrenaline = 0;  // the cost; a strike gives 25
    float activationSeconds = 0;
    float aftercastSeconds = 0;
    uint32_t rechargeSeconds = 0;
    std::array<uint32_t, 2> animations = {};  // the first that the character has is played
    SkillScale scaleA, scaleB, scaleC;        // the numbers in its descriptions
    std::array<float, 2> ranges = {};         // distances on the map; in the file, but nothing reads them
    std::array<uint32_t, 6> effects = {kEffectNone, kEffectNone, kEffectNone, kEffectNone, kEffectNone, kEffectNone};
    uint32_t image = 0;
    uint32_t chineseImage = 0;  // for Chinese players; 0: `image`
    TextId name = kTextUnknown;
    TextId description = kTextUnknown;
    TextId conciseDescription = kTextUnknown;

    bool IsForPlayers() const { return availability == 1; }
};
const SkillRecord& ConstSkillGet(uint32_t skill);

constexpr uint32_t kConstEnergyCosts = 19;
uint32_t ConstSkillGetEnergyCost(uint32_t index);  // the last cost is more than anybody has
uint32_t ConstSkillScaleValue(uint32_t rank, int32_t atRank0, int32_t atRank15);  // never below 0
bool ConstSkillTypeKeepsAction(uint32_t type);       // true: its skills need no kSkillKeepsAction
uint32_t ConstSkillGetWeaponBit(uint32_t itemType);  // one of SkillWeapons; 0: no weapon

// Returns which slots have to be emptied if `skill` is put into `slot`, as bits.
uint32_t ConstSkillBarConflicts(uint32_t skill, uint32_t slot, std::span<const uint32_t, kSkillBarSlots> bar);
