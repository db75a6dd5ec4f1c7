#include "Const/ConstChar.h"

#include "Const/ConstTable.h"

namespace {

struct Profession {
    TextId name, letters, card;
    uint32_t chapter;
};
constexpr Profession kProfessions[kConstProfessions] = {
    {2040, 2049, 2058, 0}, {2041, 2050, 2059, 0},    {2042, 2051, 2060, 0},    {2043, 2052, 2061, 0},
    {2044, 2053, 2062, 0}, {2045, 2054, 2063, 0},    {2046, 2055, 2064, 0},    {2047, 2056, 2065, 2},
    {2048, 2057, 2066, 2}, {31548, 31553, 31556, 3}, {31549, 31554, 34524, 3},
};

struct Chapter {
    TextId place, second, title;
};
constexpr Chapter kChapters[kConstChapters] = {
    {2154, 2153, 41844},   {40923, 2155, 41845},  {40925, 40924, 41846},
    {40927, 40926, 41847}, {57898, 57897, 57896}, {72579, 72578, 72577},
};

// The profession of each attribute. 11 (kConstProfessions) means that it has none.
constexpr uint8_t kAttributeProfessions[kConstAttributes] = {
    5,  5,  5,  5, 4, 4, 4, 4, 6, 6, 6, 6, 6, 3, 3, 3,  3,  1,  1,  1,  1,  1,  2,  2,  2,  2,
    11, 11, 11, 7, 7, 7, 8, 8, 8, 7, 8, 9, 9, 9, 9, 10, 10, 10, 10, 11, 11, 11, 11, 11, 11,
};

ConstTable<ConstHero> s_heroes(ConstFile::kHeroes, kConstHeroes,
                               {{"cost", &ConstHero::cost},
                                {"image", &ConstHero::image},
                                {"name", &ConstHero::name},
                                {"epithet", &ConstHero::epithet},
                                {"description", &ConstHero::description}});

}  // namespace

TextId ConstCharGetProfessionName(uint32_t profession) { return ConstCheckedAt(kProfessions, profession).name; }
TextId ConstCharGetProfessionLetters(uint32_t profession) { return ConstCheckedAt(kProfessions, profession).letters; }
TextId ConstCharGetProfessionCardText(uint32_t profession) { return ConstCheckedAt(kProfessions, profession).card; }
uint32_t ConstCharGetProfessionChapter(uint32_t profession) { return ConstCheckedAt(kProfessions, profession).chapter; }

TextId ConstChapterGetNameText(uint32_t chapter) { return ConstCheckedAt(kChapters, chapter).place; }
TextId ConstChapterGetText2(uint32_t chapter) { return ConstCheckedAt(kChapters, chapter).second; }
TextId ConstChapterGetTitle(uint32_t chapter) { return ConstCheckedAt(kChapters, chapter).title; }

uint32_t ConstAttribGetProfession(uint32_t attribute) { return ConstCheckedAt(kAttributeProfessions, attribute); }

TextId ConstAttribGetName(uint32_t attribute) {
    constexpr TextId kFirstName = 2078;  // names and descriptions alternate
    constexpr TextId kLater[] = {36640, 34005, 36890,  36915,  36642,  36917,  36919,
                                 36921, 71982, 100257, 100261, 100259, 100263, 100265};
    constexpr uint32_t kFirstLater = kConstAttributes - std::size(kLater);
    return attribute < kFirstLater ? kFirstName + 2 * attribute : ConstCheckedAt(kLater, attribute - kFirstLater);
}
TextId ConstAttribGetDescription(uint32_t attribute) { return ConstAttribGetName(attribute) + 1; }

bool ConstAttribIsPrimary(uint32_t attribute) {
    constexpr uint32_t kPrimary[] = {0, 6, 12, 16, 17, 23, 35, 36, 40, 44};
    EdCheck(attribute < kConstAttributes);
    return std::ranges::binary_search(kPrimary, attribute);
}

uint32_t ConstAttribNextOfProfession(uint32_t profession, uint32_t& cursor) {
    while (cursor < kConstAttributes) {
        const uint32_t attribute = cursor++;
        if (kAttributeProfessions[attribute] == profession) return attribute;
    }
    return kAttributeNone;
}

TextId ConstTitleGet(uint32_t title) {
    static constexpr TextId kNames[kConstTitles] = {
        16419, 27516, 27524, 32056, 32071, 32086, 32095, 32104, 32109, 32119, 32125, 32129, 32139, 32149, 32153, 39320,
        39328, 51047, 51149, 51158, 53240, 55298, 57300, 57716, 58718, 58722, 58727, 58731, 58736, 58740, 58744, 58748,
        58752, 58756, 57731, 61734, 61738, 61742, 70085, 70098, 70111, 70124, 72137, 81193, 82604, 84011, 84021, 88535};
    return ConstCheckedAt(kNames, title);
}

const ConstHero& ConstHeroGet(uint32_t hero) { return s_heroes[hero]; }

uint32_t ConstCharGetMercenaryHero(uint32_t slot) {
    constexpr uint32_t kFirstHero = 28;
    EdCheck(slot < kConstMercenaries);
    return kFirstHero + slot;
}
// Emotes have the same numbers as the mercenaries.
uint32_t ConstCharGetEmoteValue(uint32_t kind) { return ConstCharGetMercenaryHero(kind); }

TextId ConstCharGetFactionText(uint32_t faction) {
    return ConstCheckedAt<TextId[4]>({27709, 27710, 27711, 95122}, faction);
}
TextId ConstCharGetTownText(uint32_t town) { return ConstCheckedAt<TextId[3]>({33633, 33635, 33634}, town - 1); }

bool ConstCharIsNonTag(uint32_t allegiance) {
    constexpr uint32_t kNonN = 0x6E6F6E6E;
    return allegiance == kConstNonCombatantTag || allegiance == kNonN;
}

TextId ConstCharGetConditionName(uint32_t condition) {
    constexpr TextId kFirstName = 24968;  // every second text is a name
    EdCheck(condition < kConstConditions);
    return kFirstName + 2 * condition;
}
TextId ConstCharGetDamagePrefix(uint32_t damageKind) {
    return ConstCheckedAt<TextId[kConstDamageKinds]>(
        {2001, 2002, 2003, 2004, 2006, 2007, 2008, 2009, 2010, 2012, 2013, 2005, 2011, 2009}, damageKind);
}
TextId ConstCharGetDamageName(uint32_t damageKind) {
    return ConstCheckedAt<TextId[kConstDamageKinds]>(
        {2014, 2015, 2016, 2017, 2019, 2020, 2021, 2022, 2023, 2025, 2026, 2018, 2024, 2022}, damageKind);
}
TextId ConstCharGetCreatureName(uint32_t creatureKind) {
    return ConstCheckedAt<TextId[kConstCreatureKinds]>(
        {2039, 2028, 2038, 2035, 2036, 2033, 2031, 2037, 2029, 2030, 2032, 2034}, creatureKind);
}
TextId ConstCharGetCreatureSuffix(uint32_t creatureKind) {
    return ConstCheckedAt<TextId[kConstCreatureKinds]>(
        {2408, 2397, 2407, 2404, 2405, 2402, 2400, 2406, 2398, 2399, 2401, 2403}, creatureKind);
}
