#include <gtest/gtest.h>

#include "Client/CharData.h"
#include "Client/CharPool.h"

TEST(CharData, LooksFitIntoOneWord) {
    const int32_t values[kAppearanceFields] = {5, 3, 9, 2, 1, -3, 1, 12};
    AppearanceWord word = 0;
    for (uint32_t field = 0; field < kAppearanceFields; ++field)
        word |= CharDataPackField(AppearanceField(field), values[field]);
    EXPECT_EQ(word, 0x49228D9Bu);
    EXPECT_EQ(CharDataUnpackField(kAppearanceHairStyle, word), 9u);
    EXPECT_EQ(CharDataUnpackField(kAppearanceBodyScale, word), 13u);
    EXPECT_EQ(CharDataBodyScaleStep(word), -3);
    EXPECT_EQ(CharDataPackField(kAppearanceBodyType, 5), 1u);
}

TEST(CharData, ExperienceGivesTheLevelAndTheEndsOfTheBar) {
    const struct {
        uint32_t experience, level, start, next;
    } cases[] = {
        {1999, 0, 0, 2000},           {2000, 1, 2000, 4600},          {100000, 15, 93000, 104000},
        {153999, 19, 140600, 154000}, {182599, 21, 168000, 182600},   {182600, 22, 182600, 197600},
        {197600, 23, 197600, 212600}, {1000000, 76, 992600, 1007600}, {0xFFFFFFFF, 286340, 4294952600, 0xFFFFFFFF},
    };
    for (auto [experience, level, start, next] : cases) {
        EXPECT_EQ(LevelForExperience(experience), level);
        EXPECT_EQ(ExperienceLevelBounds(experience).start, start);
        EXPECT_EQ(ExperienceLevelBounds(experience).next, next);
    }
}

TEST(CharData, CostsAreDefinedAtTheEndsOfTheirTables) {
    EXPECT_EQ(AttribRankCost(0), 0u);
    EXPECT_EQ(AttribNextRankCost(11), 20u);
    EXPECT_EQ(AttribNextRankCost(12), kAttribNoNextRank);
    EXPECT_EQ(CharSkillPrice(5), 100u);
    EXPECT_EQ(CharSkillPrice(uint32_t(-1)), 1000u);
}

TEST(CharPool, MovesBetweenZeroAndItsMaximum) {
    const struct {
        RegenPool pool;
        uint32_t time;
        float value;
    } cases[] = {
        {{240, 480, 4.8f, 0}, 30000, 384}, {{50, 100, 10, 0}, 6000, 100}, {{12, 40, -3, 0}, 3000, 3},
        {{12, 40, -3, 0}, 5000, 0},        {{-4, 40, -10, 0}, 1000, -4},  {{50, 100, 10, uint32_t(-500)}, 500, 60},
    };
    for (auto& [pool, time, value] : cases) EXPECT_NEAR(RegenPoolValueAt(pool, time), value, 1e-3);
}

TEST(CharPool, ANewMaximumKeepsTheDeficit) {
    for (auto [value, maximum, result] :
         {std::tuple(90.f, 150u, 140.f), {100, 150, 150}, {100, 80, 80}, {50, 80, 30}}) {
        RegenPool pool = {value, 100};
        EXPECT_TRUE(RegenPoolSetMax(pool, 0, maximum, true));
        EXPECT_EQ(pool.value, result);
    }
}

TEST(CharPool, ANewRateCountsFromNowOn) {
    RegenPool pool = {50, 100, 10, 0};
    EXPECT_FALSE(RegenPoolSetRate(pool, 500, 10));
    EXPECT_FALSE(RegenPoolSetMax(pool, 500, 100, true));
    EXPECT_EQ(pool.time, 0u);
    EXPECT_TRUE(RegenPoolSetRate(pool, 1000, -5));
    EXPECT_NEAR(RegenPoolValueAt(pool, 3000), 50, 1e-3);
}
