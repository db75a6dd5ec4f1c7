// The fixed rules about characters: how their looks are packed, and what levels, attribute ranks and skills cost.
#pragma once

#include "Base/rtl/Types.h"

// A character's looks: eight fields, packed into one word. Pack each field separately, and join them with |.
using AppearanceWord = uint32_t;
enum AppearanceField : uint32_t {
    kAppearanceFace,
    kAppearanceHairColor,
    kAppearanceHairStyle,
    kAppearanceProfession,
    kAppearanceCampaign,
    kAppearanceBodyScale,  // -8 to 7 in four bits: see CharDataBodyScaleStep
    kAppearanceBodyType,   // 0: male, 1: female; also chooses the wording of texts
    kAppearanceSkinColor,
    kAppearanceFields,
};
uint32_t CharDataPackField(AppearanceField field, uint32_t value);  // bits that don't fit are cut off
uint32_t CharDataUnpackField(AppearanceField field, AppearanceWord word);
AppearanceWord CharDataWithField(AppearanceWord word, AppearanceField field, uint32_t value);  // keeps the other fields
int32_t CharDataBodyScaleStep(AppearanceWord word);

// Levels start from 0 here: a character without experience has level 0.
uint32_t ExperienceForLevel(uint32_t level);  // the experience at which the level begins; 0xFFFFFFFF: out of reach
uint32_t LevelForExperience(uint32_t experience);
struct ExperienceBounds {
    uint32_t start, next;
};
ExperienceBounds ExperienceLevelBounds(uint32_t experience);  // the two ends of the experience bar

constexpr uint32_t kAttribMaxRank = 12;
constexpr uint32_t kAttribNoNextRank = 0xFFFFFFFF;
uint32_t AttribRankCost(uint32_t rank);      // the points needed to raise an attribute to `rank` from the rank below
uint32_t AttribNextRankCost(uint32_t rank);  // from `rank` to the rank above; kAttribNoNextRank: there is none

uint32_t CharSkillPrice(uint32_t skillsBought);  // in gold
