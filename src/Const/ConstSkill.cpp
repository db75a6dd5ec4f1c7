#include "Const/ConstSkill.h"

#include <cmath>

#include "Const/ConstItem.h"
#include "Const/ConstTable.h"

static bool ConstRead(ConstCellReader& cell, SkillScale& scale) { return cell.Read(scale.atRank0, scale.atRank15); }

namespace {

ConstTable<SkillRecord> s_skills(ConstFile::kSkills, kConstSkills,
                                 {{"campaign", &SkillRecord::campaign, kConstChapters},
                                  {"type", &SkillRecord::type, kSkillTypes},
                                  {"flags", &SkillRecord::flags},
                                  {"conditions", &SkillRecord::neededOnTarget},
                                  {"weapons", &SkillRecord::weapons},
                                  {"profession", &SkillRecord::profession, kConstProfessions},
                                  {"attribute", &SkillRecord::attribute, kAttributeNone + 1},
                                  {"title", &SkillRecord::title, kTitleNone + 1},
                                  {"alternative", &SkillRecord::alternative, kSkillNone + 1},
                                  {"combo", &SkillRecord::comboState, 4},
                                  {"target", &SkillRecord::targetKind},
                                  {"projectile", &SkillRecord::trail},
                                  {"availability", &SkillRecord::availability, 4},
                                  {"overcast", &SkillRecord::overcast},
                                  {"energy", &SkillRecord::energyIndex, kConstEnergyCosts},
                                  {"sacrifice", &SkillRecord::sacrifice},
                                  {"adrenaline", &SkillRecord::adrenaline},
                                  {"activation", &SkillRecord::activationSeconds},
                                  {"aftercast", &SkillRecord::aftercastSeconds},
                                  {"recharge", &SkillRecord::rechargeSeconds},
                                  {"animations", &SkillRecord::animations},
                                  {"scaleA", &SkillRecord::scaleA},
                                  {"scaleB", &SkillRecord::scaleB},
                                  {"scaleC", &SkillRecord::scaleC},
                                  {"ranges", &SkillRecord::ranges},
                                  {"effects", &SkillRecord::effects, kEffectNone + 1},
                                  {"image", &SkillRecord::image},
                                  {"secondImage", &SkillRecord::chineseImage},
                                  {"name", &SkillRecord::name},
                                  {"description", &SkillRecord::description},
                                  {"concise", &SkillRecord::conciseDescription}});

// Whether the titles belong to two rival factions. Skills of both factions can't be on the same bar.
bool AreRivalTitles(uint32_t a, uint32_t b) {
    constexpr uint32_t kOneFaction = 5, kOtherFaction = 6;
    return (a == kOneFaction && b == kOtherFaction) || (a == kOtherFaction && b == kOneFaction);
}

}  // namespace

const SkillRecord& ConstSkillGet(uint32_t skill) { return s_skills[skill]; }

uint32_t ConstSkillGetEnergyCost(uint32_t index) {
    return ConstCheckedAt<uint32_t[kConstEnergyCosts]>(
        {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 25, 40, 60, 90, 135, 200, 0xFFFFFFFF}, index);
}

uint32_t ConstSkillScaleValue(uint32_t rank, int32_t atRank0, int32_t atRank15) {
    // Uses 64 bits, because the data of an item can ask for any rank.
    const float gain = float(int64_t(atRank15 - atRank0) * int32_t(rank)) * (1 / 15.0f);
    return uint32_t(std::max(atRank0 + int32_t(std::lrint(gain)), 0));
}

bool ConstSkillTypeKeepsAction(uint32_t type) {
    return type == kSkillTypeStance || type == kSkillTypeShout || type == kSkillTypePlain ||
           type == kSkillTypePetAttack;
}

uint32_t ConstSkillGetWeaponBit(uint32_t itemType) {
    switch (itemType) {
        case kItemTypeAxe: return kSkillWeaponAxe;
        case kItemTypeBow: return kSkillWeaponBow;
        case kItemTypeWand:
        case kItemTypeStaff: return kSkillWeaponStaff;
        case kItemTypeDaggers: return kSkillWeaponDaggers;
        case kItemTypeHammer: return kSkillWeaponHammer;
        case kItemTypeScythe: return kSkillWeaponScythe;
        case kItemTypeSpear: return kSkillWeaponSpear;
        case kItemTypeSword: return kSkillWeaponSword;
        default: return 0;
    }
}

uint32_t ConstSkillBarConflicts(uint32_t skill, uint32_t slot, std::span<const uint32_t, kSkillBarSlots> bar) {
    constexpr uint32_t kMostRestricted = 3;
    const SkillRecord& placed = ConstSkillGet(skill);
    uint32_t conflicts = 0, restricted = 0;
    // Begins with the last slot: if there are too many restricted skills, the first ones have to go.
    for (uint32_t i = kSkillBarSlots; i--;) {
        const SkillRecord& other = ConstSkillGet(bar[i]);
        // `slot` is left out only here. The other rules apply to the skill that is replaced, too.
        const uint32_t shared = i == slot ? 0 : placed.flags & other.flags;
        const bool isSecondCopy = bar[i] == skill && !(placed.flags & kSkillRepeatable);
        bool hasToGo = isSecondCopy || shared & kSkillElite;
        if (!hasToGo && shared & kSkillRestricted) {
            ++restricted;
            hasToGo = restricted >= kMostRestricted;  // `skill` itself takes one of the places
        }
        if (hasToGo || AreRivalTitles(placed.title, other.title)) conflicts |= 1u << i;
    }
    return conflicts;
}
