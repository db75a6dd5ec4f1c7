// The looks that characters can have. Faces, hair and skins come in three sets, one for each campaign. A character's
// appearance word numbers them across all sets. The functions below convert between these numbers and the indexes
// within a set.
#pragma once

#include "Const/ConstChar.h"
#include "Const/ConstColor.h"

// The fields of the appearance word whose choices depend on the set.
enum LooksField : uint32_t { kLooksFace = 0, kLooksHairColor = 1, kLooksHairStyle = 2, kLooksSkin = 7, kLooksFields };
constexpr uint32_t kConstLooksSets = 3;

// Returns how many choices a set has. Professions count from 1; the sex is 0 or 1.
uint32_t ConstCharAppearanceRule(uint32_t field, uint32_t set, uint32_t profession, uint32_t sex);

uint32_t ConstCharFaceNumber(uint32_t index, uint32_t set, uint32_t profession, uint32_t sex);
uint32_t ConstCharHairColorNumber(uint32_t index, uint32_t set, uint32_t profession);
uint32_t ConstCharHairStyleNumber(uint32_t index, uint32_t set, uint32_t profession, uint32_t sex);
uint32_t ConstCharSkinNumber(uint32_t index, uint32_t set, uint32_t profession);

// The first set that offers the look with a given number, and its index there. A number that no set has counts as 0.
struct LooksSetAndIndex {
    uint32_t index, set;
    bool operator==(const LooksSetAndIndex&) const = default;
};
LooksSetAndIndex ConstCharFaceChoice(uint32_t number, uint32_t profession, uint32_t sex);
LooksSetAndIndex ConstCharHairColorChoice(uint32_t number, uint32_t profession);
LooksSetAndIndex ConstCharHairStyleChoice(uint32_t number, uint32_t profession, uint32_t sex);
LooksSetAndIndex ConstCharSkinChoice(uint32_t number, uint32_t profession);

// How many different looks all sets have together.
uint32_t ConstCharHairColorCount(uint32_t profession);
uint32_t ConstCharHairStyleCount(uint32_t profession, uint32_t sex);
uint32_t ConstCharSkinCount(uint32_t profession);

struct ConstPaletteEntry {
    static constexpr uint32_t kBothSexes = 2;
    enum Flags : uint32_t { kForRandomLooks = 1 };

    uint32_t id = 0;
    uint32_t campaign = 0, profession = 0, sex = kBothSexes;
    ConstColorChange color;
    uint32_t flags = kForRandomLooks;
};
using ConstPalette = std::span<const ConstPaletteEntry>;  // may be empty
// There are palettes for the campaigns 0 to 3, although only the first three have a set of looks.
ConstPalette ConstColorSkinGetPalette(uint32_t campaign, uint32_t sex, uint32_t profession);
ConstPalette ConstColorHairGetPalette(uint32_t campaign, uint32_t sex, uint32_t profession);
uint32_t ConstColorSkinGetFlags(uint32_t entry);
uint32_t ConstColorHairGetFlags(uint32_t entry);
