#include "Const/ConstLooks.h"

#include "Const/ConstTable.h"

namespace {

using ByProfession = uint8_t[kConstProfessions - 1];  // without profession 0, which is none

// How many choices there are, by set, sex (where it matters) and profession.
constexpr ByProfession kFaceCounts[kConstLooksSets][2] = {
    {{9, 11, 10, 11, 12, 11}, {16, 13, 11, 15, 13, 12}},
    {{7, 7, 7, 7, 7, 7, 7, 7}, {7, 7, 7, 7, 7, 8, 7, 7}},
    {{8, 8, 8, 8, 8, 8, 0, 0, 10, 8}, {8, 8, 8, 8, 8, 8, 0, 0, 9, 9}},
};
constexpr ByProfession kHairColorCounts[kConstLooksSets] = {
    {8, 7, 5, 11, 8, 10},
    {8, 8, 5, 11, 8, 10, 7, 7},
    {16, 16, 16, 16, 16, 16, 0, 0, 16, 16},
};
constexpr ByProfession kHairStyleCounts[kConstLooksSets][2] = {
    {{9, 10, 12, 9, 8, 9}, {10, 10, 10, 11, 10, 9}},
    {{9, 8, 8, 8, 8, 9, 8, 9}, {10, 10, 10, 10, 10, 10, 10, 10}},
    {{9, 9, 10, 10, 9, 9, 0, 0, 11, 12}, {9, 9, 8, 11, 9, 9, 0, 0, 13, 11}},
};
constexpr ByProfession kSkinCounts[kConstLooksSets] = {
    {8, 7, 7, 7, 6, 9},
    {7, 7, 6, 6, 6, 6, 6, 7},
    {8, 8, 8, 8, 8, 8, 0, 0, 8, 8},
};

constexpr uint32_t kBothSexes = ConstPaletteEntry::kBothSexes;

// Usually, a set's numbers follow the numbers of the earlier sets. The sets listed here share choices with earlier
// sets, so their numbers are given one by one.
struct Numbering {
    LooksField field;
    uint32_t set, profession, sex;
    uint8_t numbers[16];
};
constexpr Numbering kNumberings[] = {
    {kLooksHairColor, 1, 1, kBothSexes, {5, 2, 0, 6, 3, 1, 4, 7}},
    {kLooksHairColor, 1, 2, kBothSexes, {7, 8, 4, 0, 2, 3, 9, 10}},
    {kLooksHairColor, 1, 3, kBothSexes, {5, 6, 3, 7, 1}},
    {kLooksHairColor, 1, 4, kBothSexes, {3, 2, 4, 8, 6, 1, 7, 0, 11, 10, 9}},
    {kLooksHairColor, 1, 5, kBothSexes, {8, 7, 9, 10, 5, 11, 12, 13}},
    {kLooksHairColor, 1, 6, kBothSexes, {10, 0, 4, 2, 11, 12, 1, 13, 6, 5}},
    {kLooksHairStyle, 2, 1, 0, {18, 0, 19, 20, 21, 22, 23, 24, 25}},
    {kLooksHairStyle, 1, 3, 0, {0, 12, 13, 14, 15, 16, 17, 18}},
    {kLooksHairStyle, 2, 3, 0, {0, 19, 20, 21, 22, 23, 24, 25, 26, 27}},
    {kLooksHairStyle, 1, 3, 1, {10, 11, 12, 13, 14, 15, 4, 16, 17, 18}},
    {kLooksHairStyle, 2, 3, 1, {19, 20, 21, 4, 22, 23, 24, 25}},
    {kLooksSkin, 1, 1, kBothSexes, {8, 9, 10, 11, 12, 0, 13}},
    {kLooksSkin, 1, 2, kBothSexes, {7, 8, 9, 10, 11, 0, 12}},
    {kLooksSkin, 1, 3, kBothSexes, {7, 8, 9, 10, 11, 0}},
    {kLooksSkin, 1, 4, kBothSexes, {7, 8, 9, 10, 11, 0}},
    {kLooksSkin, 1, 5, kBothSexes, {6, 7, 8, 9, 10, 0}},
    {kLooksSkin, 1, 6, kBothSexes, {9, 10, 11, 12, 13, 0}},
    {kLooksSkin, 2, 5, kBothSexes, {11, 12, 13, 14, 15, 16, 17, 6}},
};

// The choices that one character has for one field.
struct Choices {
    uint32_t Count(uint32_t set) const { return ConstCharAppearanceRule(field, set, profession, sex); }

    uint32_t Number(uint32_t index, uint32_t set) const {
        EdCheck(index < Count(set));
        for (const Numbering& listed : kNumberings)
            if (listed.field == field && listed.set == set && listed.profession == profession &&
                (listed.sex == sex || listed.sex == kBothSexes))
                return listed.numbers[index];
        return NumbersBefore(set) + index;
    }

    // How many different numbers the sets before `endSet` have.
    uint32_t NumbersBefore(uint32_t endSet) const {
        uint32_t count = 0;
        for (uint32_t set = 0; set < endSet; ++set)
            for (uint32_t index = 0; index < Count(set); ++index) count = std::max(count, Number(index, set) + 1);
        return count;
    }

    LooksSetAndIndex Split(uint32_t number) const {
        constexpr uint32_t kEnd = 32;  // the appearance word has 5 bits for a number
        if (number >= kEnd) number = 0;
        for (uint32_t set = 0; set < kConstLooksSets; ++set)
            for (uint32_t index = 0; index < Count(set); ++index)
                if (Number(index, set) == number) return {index, set};
        return Split(0);  // every character has a look 0
    }

    LooksField field;
    uint32_t profession;
    uint32_t sex = 0;
};

constexpr uint32_t kPaletteCampaigns = 4, kSkinColorCount = 161, kHairColorCount = 243;

class Palettes {
public:
    Palettes(ConstFile file, uint32_t count)
        : m_entries(file, count,
                    {{"campaign", &ConstPaletteEntry::campaign, kPaletteCampaigns},
                     {"profession", &ConstPaletteEntry::profession, kConstProfessions},
                     {"sex", &ConstPaletteEntry::sex, kBothSexes + 1},
                     {"color", &ConstPaletteEntry::color},
                     {"flags", &ConstPaletteEntry::flags}}) {}

    // The result is a span, so the entries of a palette must be adjacent rows of the table.
    ConstPalette Get(uint32_t campaign, uint32_t sex, uint32_t profession) const {
        EdCheck(campaign < kPaletteCampaigns && profession < kConstProfessions);
        auto belongs = [&](const ConstPaletteEntry& entry) {
            return entry.campaign == campaign && entry.profession == profession &&
                   (entry.sex == sex || entry.sex == kBothSexes);
        };
        const ConstPaletteEntry* first = m_entries.Find(belongs);
        if (!first) return {};
        uint32_t end = first->id;
        while (m_entries.IsInFile(end) && belongs(m_entries[end])) ++end;
        return {first, end - first->id};
    }
    uint32_t Flags(uint32_t entry) const { return m_entries[entry].flags; }

private:
    ConstTable<ConstPaletteEntry> m_entries;
};
Palettes s_skin(ConstFile::kSkin, kSkinColorCount), s_hair(ConstFile::kHair, kHairColorCount);

}  // namespace

uint32_t ConstCharAppearanceRule(uint32_t field, uint32_t set, uint32_t profession, uint32_t sex) {
    EdCheck(field < kLooksFields && set < kConstLooksSets && profession > 0 && profession < kConstProfessions &&
            sex < 2);
    switch (field) {
        case kLooksFace: return kFaceCounts[set][sex][profession - 1];
        case kLooksHairColor: return kHairColorCounts[set][profession - 1];
        case kLooksHairStyle: return kHairStyleCounts[set][sex][profession - 1];
        case kLooksSkin: return kSkinCounts[set][profession - 1];
    }
    return 0;
}

uint32_t ConstCharFaceNumber(uint32_t index, uint32_t set, uint32_t profession, uint32_t sex) {
    return Choices{kLooksFace, profession, sex}.Number(index, set);
}
uint32_t ConstCharHairColorNumber(uint32_t index, uint32_t set, uint32_t profession) {
    return Choices{kLooksHairColor, profession}.Number(index, set);
}
uint32_t ConstCharHairStyleNumber(uint32_t index, uint32_t set, uint32_t profession, uint32_t sex) {
    return Choices{kLooksHairStyle, profession, sex}.Number(index, set);
}
uint32_t ConstCharSkinNumber(uint32_t index, uint32_t set, uint32_t profession) {
    return Choices{kLooksSkin, profession}.Number(index, set);
}

LooksSetAndIndex ConstCharFaceChoice(uint32_t number, uint32_t profession, uint32_t sex) {
    return Choices{kLooksFace, profession, sex}.Split(number);
}
LooksSetAndIndex ConstCharHairColorChoice(uint32_t number, uint32_t profession) {
    return Choices{kLooksHairColor, profession}.Split(number);
}
LooksSetAndIndex ConstCharHairStyleChoice(uint32_t number, uint32_t profession, uint32_t sex) {
    return Choices{kLooksHairStyle, profession, sex}.Split(number);
}
LooksSetAndIndex ConstCharSkinChoice(uint32_t number, uint32_t profession) {
    return Choices{kLooksSkin, profession}.Split(number);
}

uint32_t ConstCharHairColorCount(uint32_t profession) {
    return Choices{kLooksHairColor, profession}.NumbersBefore(kConstLooksSets);
}
uint32_t ConstCharHairStyleCount(uint32_t profession, uint32_t sex) {
    return Choices{kLooksHairStyle, profession, sex}.NumbersBefore(kConstLooksSets);
}
uint32_t ConstCharSkinCount(uint32_t profession) {
    return Choices{kLooksSkin, profession}.NumbersBefore(kConstLooksSets);
}

ConstPalette ConstColorSkinGetPalette(uint32_t campaign, uint32_t sex, uint32_t profession) {
    return s_skin.Get(campaign, sex, profession);
}
ConstPalette ConstColorHairGetPalette(uint32_t campaign, uint32_t sex, uint32_t profession) {
    return s_hair.Get(campaign, sex, profession);
}
uint32_t ConstColorSkinGetFlags(uint32_t entry) { return s_skin.Flags(entry); }
uint32_t ConstColorHairGetFlags(uint32_t entry) { return s_hair.Flags(entry); }
