// The fixed rules about characters: how their looks are packed, and what levels, attribute ranks and skills cost.
#pragma once

#include "Base/rtl/Types.h"

// A character's looks are eight fields of one word. Fields are packed by themselves, and joined with |.
using AppearanceWord = uint32_t;
enum AppearanceField : uint32_t {
    kAppearanceFace,
    kAppearanceHairColor,
    kAppearanceHairStyle,
    kAppearanceProfession,
    kAppearanceCampaign,
    kAppearanceBodyScale,  // -8 to 7 in four bits: see CharDataBodyScale
    kAppearanceBodyType,   // 0 or 1; texts choose their wording by it, too
    kAppearanceSkinColor,
    kAppearanceFields,
};
uint32_t CharDataPackField(AppearanceField field, uint32_t value);  // what doesn't fit is cut off
uint32_t CharDataUnpackField(AppearanceField field, AppearanceWord word);
AppearanceWord CharDataWithField(AppearanceWord word, AppearanceField field, uint32_t value);  // the others stay
int32_t CharDataBodyScale(AppearanceWord word);

// Levels count from 0 here: that of a character without experience.
uint32_t ExperienceForLevel(uint32_t level);  // where it begins; 0xFFFFFFFF when that is out of reach
uint32_t LevelForExperience(uint32_t experience);
struct ExperienceBounds {
    uint32_t start, next;
};
ExperienceBounds ExperienceLevelBounds(uint32_t experience);  // the two ends of the experience bar

// The points that a rank costs over the one below it.
constexpr uint32_t kAttribMaxRank = 12;
constexpr uint32_t kAttribNoNextRank = 0xFFFFFFFF;
uint32_t AttribRankCost(uint32_t rank);
uint32_t AttribNextRankCost(uint32_t rank);

uint32_t CharSkillPrice(uint32_t skillsBought);  // in gold
