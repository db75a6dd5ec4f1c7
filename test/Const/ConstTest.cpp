#include <gtest/gtest.h>

#include <numeric>
#include <sstream>

#include "Base/rtl/Prop.h"
#include "Const/ConstComposite.h"
#include "Const/ConstGuild.h"
#include "Const/ConstItem.h"
#include "Const/ConstKey.h"
#include "Const/ConstLooks.h"
#include "Const/ConstMatch.h"
#include "Const/ConstMission.h"
#include "Const/ConstSkill.h"
#include "Const/ConstTime.h"
#include "Platform/OsTime.h"
#include "test/Const/SampleTables.h"

namespace {

using Numbers = std::vector<uint32_t>;

class Const : public ::testing::Test {
protected:
    Const() {
        TextRegister();
        m_context = PropContextCreate(0);
        PropContextSetCurrent(m_context);
    }
    ~Const() override {
        PropContextSetCurrent(nullptr);
        PropContextDestroy(m_context);
    }

    SampleTables m_tables;
    PropContext* m_context;
};

void ExpectChange(const GrColorChange& got, const GrColorChange& wanted) {
    for (auto field : {&GrColorChange::brightness, &GrColorChange::contrast, &GrColorChange::hue,
                       &GrColorChange::saturation, &GrColorChange::value})
        EXPECT_NEAR(got.*field, wanted.*field, 1e-4);
}

TEST_F(Const, TablesTakeColumnsInAnyOrderAndKeepTheDefaultsOfTheRest) {
    ASSERT_TRUE(ConstLoadTable(ConstFile::kSkills,
                               "# Two.\r\nid\tscaleA\tflags\tactivation\teffects\r\n\r\n"
                               "3409\t10 -20\t0x80004\t0.25\t7 8  # last\r\n5\t-\t\t2"));
    const SkillRecord& last = ConstSkillGet(3409);
    EXPECT_EQ(std::tuple(last.id, last.scaleA.atRank15, last.flags, last.activationSeconds),
              std::tuple(3409u, -20, 0x80004u, 0.25f));
    EXPECT_EQ(last.effects, (std::array<uint32_t, 6>{7, 8, 2077, 2077, 2077, 2077}));
    EXPECT_EQ(ConstSkillGet(5).activationSeconds, 2);
    EXPECT_EQ(ConstSkillGet(1).name, kTextUnknown);  // a new table drops the sample's row
    EXPECT_EXIT(ConstSkillGet(3410), ::testing::ExitedWithCode(1), "");
}

TEST_F(Const, ATableWithABadLineCountsAsMissing) {
    for (const char* line :
         {"3410\t1", "1\t2", "2\t11", "2\t-1", "2\t1x", "2\t1 1", "2\t1\t5", "2\t1\t5 5\t5", "two\t1"}) {
        EXPECT_FALSE(ConstLoadTable(ConstFile::kSkills, std::string("id\tprofession\tscaleA\n1\t4\n") + line)) << line;
        EXPECT_EQ(ConstSkillGet(1).profession, 0) << line;
    }
    EXPECT_FALSE(ConstLoadTable(ConstFile::kSkills, "id\tcolour\n"));
    for (const char* atlas : {"0\t300\t19", "0\t4\t19", "0\t512\t23"})  // no texture can have such a width or format
        EXPECT_FALSE(ConstLoadTable(ConstFile::kAtlases, std::string("atlas\twidth\tformat\n") + atlas)) << atlas;
}

TEST_F(Const, SkillsScaleWithTheirRank) {
    EXPECT_EQ(ConstSkillScaleValue(12, 10, 40), 34u);
    EXPECT_EQ(ConstSkillScaleValue(7, 5, 17), 11u);
    EXPECT_EQ(ConstSkillScaleValue(4, 30, 10), 25u);
    EXPECT_EQ(ConstSkillScaleValue(12, 10, -20), 0u);
}

TEST_F(Const, SomeSkillsDontGoTogether) {
    ASSERT_TRUE(ConstLoadTable(ConstFile::kSkills,
                               "id\tflags\ttitle\n2\t0x10\n3\t4\n4\t4\n5\t0x80000\n6\t0x80010\n7\t0\t5\n8\t0\t6"));
    struct Case {
        uint32_t skill, slot;
        std::array<uint32_t, 8> bar;
        uint32_t conflicts;
    };
    for (const auto& [skill, slot, bar, conflicts] : {
             Case{1, 2, {0, 0, 1, 0, 0, 1}, 0b100100},
             Case{2, 2, {0, 0, 2, 0, 0, 2}, 0},
             Case{3, 0, {4, 0, 4}, 0b100},
             Case{5, 0, {0, 6, 0, 6, 0, 0, 6, 6}, 0b1010},
             Case{7, 0, {0, 8, 1}, 0b10},
         })
        EXPECT_EQ(ConstSkillBarConflicts(skill, slot, bar), conflicts) << skill;
}

TEST_F(Const, ColorsAreUnpacked) {
    ExpectChange(ConstItemColorGet(57400, 0, 0), {0, 1, 0, 0.99987f, 1});
    ExpectChange(ConstColorDecode({148, 64, 128, 32, 100}), {0.0784f, 1, 3.14159f, 0.5f, 0.78125f});
    EXPECT_EQ(ConstColorGetTeamColor(9), ConstColorGetTeamColor(7));
}

TEST_F(Const, DyesMixAsTheirColors) {
    // Rows 1 and 2 are pure red and pure green. Row 15 is the first dye again, with tint 1.
    ASSERT_TRUE(
        ConstLoadTable(ConstFile::kDyes, "index\tcolor\n1\t100 60 0 64 128\n2\t140 70 85 64 128\n15\t1 2 3 4 5"));
    auto dyed = [](uint32_t dyes, uint32_t tint = 0) { return ConstItemColorGet(dyes, kItemDyed, tint); };
    ExpectChange(dyed(0x2), ConstColorDecode({140, 70, 85, 64, 128}));
    ExpectChange(dyed(0x2, 1), dyed(0x2));
    ExpectChange(dyed(0x1, 50), ConstColorDecode({1, 2, 3, 4, 5}));

    const GrColorChange yellow = dyed(0x21);
    EXPECT_NEAR(yellow.hue, 3.14159f / 3, 0.02);
    ExpectChange({yellow.brightness, yellow.contrast, 0, yellow.saturation, yellow.value},
                 ConstColorDecode({120, 75, 0, 69, 64}));
    ExpectChange(dyed(0x2F0E1), yellow);
    ExpectChange(dyed(0x21111), dyed(0x1111));
    for (uint32_t noDye : {0xE0, 0x0E, 0}) ExpectChange(dyed(noDye), ConstItemColorGet(kItemDefaultColor, 0, 0));
}

TEST_F(Const, LooksAreNumberedConsecutivelyAcrossAllSets) {
    EXPECT_EQ(ConstCharHairColorNumber(2, 1, 6), 4u);
    EXPECT_EQ(ConstCharHairColorNumber(3, 2, 5), 17u);
    EXPECT_EQ(ConstCharSkinNumber(7, 2, 5), 6u);
    EXPECT_EQ(ConstCharSkinChoice(6, 5), (LooksSetAndIndex{0, 1}));
    EXPECT_EQ(ConstCharFaceChoice(16, 1, 0), (LooksSetAndIndex{0, 2}));
    EXPECT_EQ(ConstCharHairStyleChoice(32, 9, 1), (LooksSetAndIndex{0, 2}));

    Numbers hair, skin, styles[2];
    for (uint32_t profession = 1; profession < kConstProfessions; ++profession) {
        hair.push_back(ConstCharHairColorCount(profession));
        skin.push_back(ConstCharSkinCount(profession));
        for (uint32_t sex : {0, 1}) styles[sex].push_back(ConstCharHairStyleCount(profession, sex));
    }
    EXPECT_EQ(hair, (Numbers{24, 27, 24, 28, 30, 30, 7, 7, 16, 16}));
    EXPECT_EQ(skin, (Numbers{22, 21, 20, 20, 18, 22, 6, 7, 8, 8}));
    EXPECT_EQ(styles[0], (Numbers{26, 27, 28, 27, 25, 27, 8, 9, 11, 12}));
    EXPECT_EQ(styles[1], (Numbers{29, 29, 26, 32, 29, 28, 10, 10, 13, 11}));
}

TEST_F(Const, TheSampleHasWhatCharactersAreMadeOf) {
    for (uint32_t set = 0; set < kConstLooksSets; ++set)
        for (uint32_t profession = 1; profession < kConstProfessions; ++profession)
            for (uint32_t sex : {0, 1}) {
                EXPECT_EQ(ConstColorSkinGetPalette(set, sex, profession).size(),
                          ConstCharAppearanceRule(kLooksSkin, set, profession, sex));
                EXPECT_EQ(ConstColorHairGetPalette(set, sex, profession).size(),
                          ConstCharAppearanceRule(kLooksHairColor, set, profession, sex));
            }
    const auto rects = ConstCompositeGetRegions(3, 1, 1, ConstCompositeGetComponent(14));
    ASSERT_EQ(rects.size(), 1u);
    EXPECT_EQ(std::tuple(rects[0].x0, rects[0].y0, rects[0].x1, rects[0].y1), std::tuple(128u, 256u, 256u, 512u));
    EXPECT_EQ(ConstCompositeGetFormat(2), kImgDxt5);
}

TEST_F(Const, RowsAreFoundByTheirContents) {
    Numbers attributes;
    for (uint32_t cursor = 0, next; (next = ConstAttribNextOfProfession(11, cursor)) != kAttributeNone;)
        attributes.push_back(next);
    EXPECT_EQ(attributes, (Numbers{26, 27, 28, 45, 46, 47, 48, 49, 50}));

    ASSERT_TRUE(ConstLoadTable(ConstFile::kMaps, "id\tregionKind\n876\t2\n9\t2\n4\t0"));
    EXPECT_EQ(ConstMissionGetRegionMaps(2), (Numbers{9, 876}));
    EXPECT_EQ(ConstMissionGetRegionMaps(0), Numbers{4});

    ASSERT_TRUE(ConstLoadTable(ConstFile::kStore, "id\tcategory\n0\t9\n1\t3\n2\t9"));
    EXPECT_EQ(ConstStoreGetGroup(1), (std::vector{&ConstStoreGet(0), &ConstStoreGet(2)}));
    EXPECT_EXIT(ConstStoreGetGroup(2), ::testing::ExitedWithCode(1), "");

    ASSERT_TRUE(ConstLoadTable(ConstFile::kCostumes, "row\tcomposites\n15\t1 2 3 4 5 6 7 8 9 10 11  21 22"));
    EXPECT_EQ(ConstCostumeGetBody(ConstCostumeFindBodyRow(2, 1), 1, 1), 22u);
    EXPECT_EQ(ConstCostumeFindBodyRow(2, 0), 0u);

    ASSERT_TRUE(ConstLoadTable(ConstFile::kEmblems, "emblem\tfile\n0\t70\n173\t71"));
    EXPECT_EQ(std::pair(ConstGuildGetCapeEmblem(173), ConstGuildGetCapeEmblem(174)), std::pair(71u, 70u));

    ASSERT_TRUE(ConstLoadTable(ConstFile::kWorldMap, "index\tworld\tlevel\tcolumn\trow\tfile\n0\t2\t1\t3\t2\t500"));
    EXPECT_NE(ConstWorldMapGetCoarseTile(2, {3, 2}), nullptr);
    EXPECT_EQ(ConstWorldMapGetTile(2, {3, 2}), nullptr);
    EXPECT_EQ(ConstWorldMapGetTile(7, {99, 99}), nullptr);
}

TEST_F(Const, AWorldMapCanHaveEachOfItsTiles) {
    std::ostringstream table("index\tworld\tlevel\tcolumn\trow\tfile", std::ios::ate);
    uint32_t index = 0;
    for (uint32_t world = 0; world < 7; ++world)
        for (uint32_t level = 0; level < 3; ++level) {
            const ConstWorld::Xy grid = ConstWorldGetRegion(world).gridSizes[level];
            for (uint32_t cell = 0; cell < grid.x * grid.y; ++cell, ++index)
                table << '\n'
                      << index << '\t' << world << '\t' << level << '\t' << cell % grid.x << '\t' << cell / grid.x
                      << "\t500";
        }
    EXPECT_EQ(index, 1232u);
    EXPECT_TRUE(ConstLoadTable(ConstFile::kWorldMap, table.str()));
    EXPECT_NE(ConstWorldMapGetCoarsestTile(6, {1, 3}), nullptr);
}

TEST_F(Const, DecksAreDrawnAsTheServersDrawThem) {
    Numbers pool(10), deck;
    std::iota(pool.begin(), pool.end(), 101);
    ConstSealedDeckDraw(deck, pool, Numbers{201, 202, 203}, {}, 12345, 5);
    EXPECT_EQ(deck, (Numbers{201, 106, 104, 102, 202}));

    // A deck's seed gives each profession two seeds of its own, and profession 7 gets the first two.
    Numbers common(69), elite(24), wanted = {814};
    std::iota(common.begin(), common.end(), 100);
    std::iota(elite.begin(), elite.end(), 300);
    auto cell = [](const Numbers& numbers) {
        std::string text = "\t";
        for (uint32_t number : numbers) text += std::to_string(number) + " ";
        return text;
    };
    ASSERT_TRUE(ConstLoadTable(ConstFile::kDecks,
                               "profession\tcommon\telite\tpickB\n7" + cell(common) + cell(elite) + "\t8 9"));
    ConstSealedDeckDraw(wanted, common, {}, Numbers{8, 9}, 97700504, 16);
    ConstSealedDeckDraw(wanted, elite, {}, {}, 525458797, 3);
    EXPECT_EQ(ConstSealedDeckBuild(2024, 20, 7), wanted);
    for (uint32_t skill = 1; skill < 900; ++skill)
        EXPECT_EQ(ConstSealedDeckContains(skill, 2024, 7, skill / 100 == 3), std::ranges::count(wanted, skill) == 1)
            << skill;
    EXPECT_EQ(ConstSealedDeckBuild(2024, 40, 7).size(), 40u);
    // Even a deck of size 1 has two skills: the one that every deck of this profession has, and one that is drawn.
    EXPECT_EQ(ConstSealedDeckBuild(2024, 1, 7).size(), 2u);
    EXPECT_EQ(ConstSealedDeckBuild(2024, 20, 0), (Numbers{0, 2}));
    EXPECT_EQ(ConstSealedDeckBuild(0, 20, kConstProfessions), Numbers{});
}

TEST_F(Const, TimesAndKeysHaveTexts) {
    setenv("TZ", "UTC", 1);
    tzset();
    auto clock = [](int32_t hour) {
        return std::u16string(ConstTimeFormatClock(OsTimeFieldsToFileTime({2026, 3, 0, 1, hour, 5})));
    };
    EXPECT_EQ(clock(0),
              TextEncodeFormat(1634, {{kNum1, 12}, {kStr1, u"05"}, {kNum3, 0}, {kCoded2, TextEncodeId(1632)}}));
    EXPECT_EQ(clock(12),
              TextEncodeFormat(1634, {{kNum1, 12}, {kStr1, u"05"}, {kNum3, 12}, {kCoded2, TextEncodeId(1633)}}));
    EXPECT_EQ(std::u16string(ConstTimeFormatDuration(3599)), TextEncodeFormat(31896, {{kStr2, u"59"}, {kStr3, u"59"}}));
    EXPECT_EQ(std::u16string(ConstTimeFormatDuration(3600)),
              TextEncodeFormat(31895, {{kStr1, u"01"}, {kStr2, u"00"}, {kStr3, u"00"}}));
    EXPECT_EQ(std::pair(ConstWeekRotationA(13000000), ConstWeekRotationB(13000000)), std::pair(132u, 9u));

    ASSERT_TRUE(ConstLoadTable(ConstFile::kKeyNames, "code\tname\tshort\n95\t50\n199\t51\n245\t52\t53"));
    EXPECT_EQ(std::u16string(ConstKeyGetName(95)), TextEncodeFormat(50, {{kNum1, 0}}));
    EXPECT_EQ(std::u16string(ConstKeyGetName(199)), TextEncodeFormat(51, {{kNum1, 10}}));
    EXPECT_EQ(std::u16string(ConstKeyGetShortName(245)), TextEncodeFormat(53, {{kNum1, 1}, {kNum2, 3}}));
}

}  // namespace
