#include "Client/CharData.h"

#include <algorithm>
#include <iterator>

#include "Base/rtl/EdAssert.h"

namespace {

struct Bits {
    uint32_t shift, width;
    uint32_t Mask() const { return (1u << width) - 1; }
};
Bits BitsOf(AppearanceField field) {
    // By AppearanceField.
    constexpr Bits kFields[kAppearanceFields] = {{15, 5}, {10, 5}, {24, 6}, {20, 4}, {30, 2}, {1, 4}, {0, 1}, {5, 5}};
    EdCheck(field < kAppearanceFields);
    return kFields[field];
}

// Up to kFirstEvenLevel, each level takes more experience than the one before. All later ones take kEvenStep.
// With kEvenOffset, the straight line begins where the curve ends.
constexpr uint64_t kFirstEvenLevel = 22, kEvenStep = 15000, kEvenOffset = 147400;

}  // namespace

uint32_t CharDataPackField(AppearanceField field, uint32_t value) {
    Bits bits = BitsOf(field);
    return (value & bits.Mask()) << bits.shift;
}

uint32_t CharDataUnpackField(AppearanceField field, AppearanceWord word) {
    Bits bits = BitsOf(field);
    return word >> bits.shift & bits.Mask();
}

AppearanceWord CharDataWithField(AppearanceWord word, AppearanceField field, uint32_t value) {
    const AppearanceWord mask = CharDataPackField(field, ~0u);
    return (word & ~mask) | CharDataPackField(field, value);
}

int32_t CharDataBodyScaleStep(AppearanceWord word) {
    return int32_t(CharDataUnpackField(kAppearanceBodyScale, word) ^ 8) - 8;  // extends the sign of the four bits
}

uint32_t ExperienceForLevel(uint32_t level) {
    if (level < kFirstEvenLevel) return (300 * level + 1700) * level;
    return uint32_t(std::min<uint64_t>(kEvenStep * level - kEvenOffset, 0xFFFFFFFF));
}

uint32_t LevelForExperience(uint32_t experience) {
    if (experience >= ExperienceForLevel(kFirstEvenLevel)) return uint32_t((experience + kEvenOffset) / kEvenStep);
    uint32_t level = 0;
    while (ExperienceForLevel(level + 1) <= experience) ++level;
    return level;
}

ExperienceBounds ExperienceLevelBounds(uint32_t experience) {
    uint32_t level = LevelForExperience(experience);
    return {ExperienceForLevel(level), ExperienceForLevel(level + 1)};
}

uint32_t AttribRankCost(uint32_t rank) {
    constexpr uint32_t kCosts[kAttribMaxRank + 1] = {0, 1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 16, 20};
    EdCheck(rank <= kAttribMaxRank);
    return kCosts[rank];
}

uint32_t AttribNextRankCost(uint32_t rank) {
    return rank == kAttribMaxRank ? kAttribNoNextRank : AttribRankCost(rank + 1);
}

uint32_t CharSkillPrice(uint32_t skillsBought) {
    constexpr uint32_t kPrices[] = {50,  60,  70,  80,  90,  100, 125, 150, 175, 200, 250,
                                    300, 350, 400, 475, 550, 625, 700, 800, 900, 1000};
    return kPrices[std::min<size_t>(skillsBought, std::size(kPrices) - 1)];
}
