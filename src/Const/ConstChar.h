// What characters can be: their professions, attributes and titles, the heroes, and the chapters that they come from.
#pragma once

#include "Engine/Text/Text.h"

constexpr TextId kTextUnknown = 3;  // shown in place of a name that isn't known

constexpr uint32_t kConstProfessions = 11;  // 0: none; kConstProfessions: all, or no particular one
TextId ConstCharGetProfessionName(uint32_t profession);
TextId ConstCharGetProfessionLetters(uint32_t profession);    // an abbreviation
TextId ConstCharGetProfessionCardText(uint32_t profession);   // for its card when a character is created
uint32_t ConstCharGetProfessionChapter(uint32_t profession);  // the first chapter in which it can be played

constexpr uint32_t kConstChapters = 6;             // where a table says `campaign`, it means a chapter's number
TextId ConstChapterGetNameText(uint32_t chapter);  // the name of the place where its story is set
TextId ConstChapterGetText2(uint32_t chapter);
TextId ConstChapterGetTitle(uint32_t chapter);

constexpr uint32_t kConstAttributes = 51, kAttributeNone = kConstAttributes;
uint32_t ConstAttribGetProfession(uint32_t attribute);  // kConstProfessions: it has none
TextId ConstAttribGetName(uint32_t attribute);
TextId ConstAttribGetDescription(uint32_t attribute);
bool ConstAttribIsPrimary(uint32_t attribute);  // whether only a character's first profession gives this attribute
// Returns the profession's next attribute, or kAttributeNone after the last. `cursor` begins at 0.
uint32_t ConstAttribNextOfProfession(uint32_t profession, uint32_t& cursor);

constexpr uint32_t kConstTitles = 48, kTitleNone = kConstTitles;
TextId ConstTitleGet(uint32_t title);

constexpr uint32_t kConstHeroes = 38;  // 0 is none
struct ConstHero {
    uint32_t id = 0;
    uint32_t cost = 0, image = 157942;  // in the file, but nothing reads them
    TextId name = kTextUnknown;
    TextId epithet = kTextNone;
    TextId description = kTextNone;
};
const ConstHero& ConstHeroGet(uint32_t hero);
constexpr uint32_t kConstMercenaries = 8;
uint32_t ConstCharGetMercenaryHero(uint32_t slot);
uint32_t ConstCharGetEmoteValue(uint32_t kind);  // `kind`: 0 to 7

TextId ConstCharGetFactionText(uint32_t faction);       // `faction`: 0 to 3
TextId ConstCharGetTownText(uint32_t town);             // `town`: 1 to 3
constexpr uint32_t kConstNonCombatantTag = 0x6E6F6E63;  // the allegiance of those who take no side: 'nonc'
bool ConstCharIsNonTag(uint32_t allegiance);            // whether it takes no side: 'nonc' or 'nonn'

// Words for the names and descriptions of items.
constexpr uint32_t kConstConditions = 9, kConstDamageKinds = 14, kConstCreatureKinds = 12;
TextId ConstCharGetConditionName(uint32_t condition);
TextId ConstCharGetDamagePrefix(uint32_t damageKind);  // before an item's name
TextId ConstCharGetDamageName(uint32_t damageKind);
TextId ConstCharGetCreatureName(uint32_t creatureKind);
TextId ConstCharGetCreatureSuffix(uint32_t creatureKind);  // after an item's name
