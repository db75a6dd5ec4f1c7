#include <gtest/gtest.h>

#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "test/Client/InMap.h"
#include "test/Client/NotingViews.h"

namespace {

using namespace GameMessages;

class Skills : public ::testing::Test, public InMap {
protected:
    static constexpr uint32_t kAttribute = 20;  // of profession 1

    static std::pair<int32_t, int32_t> RankAndPoints() {
        return {ChCliAttribGet(kOwn, kAttribute).rank, ChCliAttribGetPoints(kOwn)};
    }
    static Numbers Attributes() {
        Numbers owned;
        for (uint32_t cursor = 0; const AttribEntry* entry = ChCliAttribEnumNext(kOwn, cursor);)
            owned.push_back(entry->attribute);
        return owned;
    }
    void GoToTown() {
        Leave();
        Enter(kTown);
    }
};

TEST_F(Skills, RanksChangeAtOnceAndSettleWithTheServersAnswers) {
    auto request = [](uint32_t id, uint32_t change) {
        return Hex(Bytes().U16(id).U32(kOwn).U32(change).U32(kAttribute));
    };
    Say(kAttributeRank, {kOwn, kAttribute, 3, 3});
    for (int i = 0; i < 3; ++i) ChCliAttribIncrease(kOwn, kAttribute);
    EXPECT_EQ(Sent(), request(kRaiseAttribute, 0) + request(kRaiseAttribute, 1));
    EXPECT_EQ(RankAndPoints(), std::pair(5, 1));
    Say(kAttributeChangeDone, {kOwn, 1});  // ignored, because request 0 has no answer yet
    Say(kAttributeChangeDone, {kOwn, 0});
    EXPECT_EQ(RankAndPoints(), std::pair(4, 5));
    Say(kAttributePoints, {kOwn, 6});
    Say(kAttributeRank, {kOwn, kAttribute, 4, 4});
    EXPECT_EQ(RankAndPoints(), std::pair(5, 1));
    Say(kAttributeChangeDone, {kOwn, 1});
    Say(kAttributePoints, {kOwn, 1});
    Say(kAttributeRank, {kOwn, kAttribute, 5, 5});
    ChCliAttribDecrease(kOwn, kAttribute);
    EXPECT_EQ(Sent(), request(kLowerAttribute, 1));
    EXPECT_EQ(RankAndPoints(), std::pair(4, 6));
}

TEST_F(Skills, AttributesFollowTheProfessions) {
    Say(kProfessionChange, {kOwn, 1, 2});
    // Attribute 23 is missing, because it needs profession 2 as the primary one.
    EXPECT_EQ(Attributes(), (Numbers{17, 18, 19, 20, 21, 22, 24, 25}));
    Say(kAllAttributeRanks, {kOwn, Numbers{24, 2, 3, 99}});
    Say(kProfessionChange, {kOwn, 1, 0});
    EXPECT_EQ(Attributes(), (Numbers{17, 18, 19, 20, 21, 24}));
    EXPECT_EQ(ChCliAttribGet(kOwn, 24).rank, 3);
    EXPECT_EQ(ChCliAttribGet(kOwn, 24).cost, -1);
}

TEST_F(Skills, ASkillWaitsForTheServerAndRechargesWhileTheClockWraps) {
    EXPECT_TRUE(ChCliUseSkill(0, 0, 9, false));
    EXPECT_TRUE(ChCliUseSkill(0, 1, 9, true));
    EXPECT_EQ(Sent(),
              Hex(Message(kUseSkill).U32(1).U32(0).U32(9).U8(0).U16(kUseAttackSkill).U32(3).U32(0).U32(9).U8(1)));
    EXPECT_TRUE(ChCliSkillBarSlotIsPending(0, 0));
    Say(kSkillUsed, {kOwn, 1, 0});
    EXPECT_FALSE(ChCliSkillBarSlotIsPending(0, 0));

    TimeOverrideAdvance(0xFFFFF000 - TimeGetMs());
    Say(kSkillRecharge, {kOwn, 1, 0, 30});
    TimeOverrideAdvance(1000);
    EXPECT_EQ(ChCliSkillBarRechargeRemaining(0, 0), 29'000u);
    Say(kSkillBar, {kOwn, Numbers{3, 1}, Numbers{0, 0}, 0});  // the skill keeps its recharge in its new slot
    TimeOverrideAdvance(40'000);
    EXPECT_EQ(ChCliSkillBarRechargeRemaining(0, 1), 1u);
    EXPECT_FALSE(ChCliUseSkill(0, 1, 9, false));
    Say(kSkillReady, {kOwn, 1, 0});
    EXPECT_TRUE(ChCliUseSkill(0, 1, 9, false));
}

TEST_F(Skills, AdrenalineShowsWithTheBlowAndNoneIsLeftOverFromAnotherMap) {
    auto shown = [] {
        return Numbers{ChCliSkillBarGetAdrenaline(0, 0), ChCliSkillBarGetAdrenaline(0, 1),
                       ChCliSkillBarGetAdrenaline(0, 2)};
    };
    {
        NotingViews views;
        Say(kAdrenalineGain, {kOwn, 30});
        EXPECT_EQ(shown(), (Numbers{0, 0, 0}));
        views.deferred[0]();
        EXPECT_EQ(shown(), (Numbers{0, 30, 30}));
        Say(kSkillBar, {9, Numbers{3}, Numbers{0}, 1});
        Say(kAdrenalineGain, {9, 30});
        GoToTown();
        views.deferred[1]();
    }
    Say(kAdrenalineGain, {kOwn, 80});
    EXPECT_EQ(shown(), (Numbers{0, 80, 50}));
    Say(kAdrenalineSpent, {kOwn, 4, 0});
    EXPECT_EQ(shown(), (Numbers{0, 55, 0}));
}

TEST_F(Skills, TheBarIsFilledInTownsAndFollowsAReplacedCopy) {
    const uint32_t skills[] = {7, 7, 9};
    ChCliSkillBarRequestLoad(kOwn, skills);
    EXPECT_EQ(Sent(), "");
    GoToTown();
    ChCliSkillBarRequestLoad(kOwn, skills);
    ChCliSkillBarRequestMove(kOwn, 5, 1);
    EXPECT_EQ(Sent(), Hex(Message(kLoadSkillBar)
                              .U32(kOwn)
                              .U16(3)
                              .U32(7)
                              .U32(7)
                              .U32(9)
                              .U16(kMoveSkill)
                              .U32(kOwn)
                              .U32(7)
                              .U32(1)
                              .U32(5)));
    Say(kSkillGained, {7, 2});
    Say(kSkillReplaced, {8, 7, 0});
    EXPECT_EQ(ChCliGetSkillBarSkill(0, 0), (SkillCopy{8, 0}));
    EXPECT_EQ(ChCliGetSkillBarSkill(0, 5), (SkillCopy{7, 0}));
    EXPECT_EQ(ChCliSkillOwnedCount(7), 1u);

    Heard lost(kChCliSkillLost);
    Say(kSkillCopies, {8, 3});
    Say(kSkillCopies, {8, 0x100});  // ignored: the windows would need a row for each copy
    Say(kSkillLost, {8});
    EXPECT_EQ(lost.records, (std::vector<SkillCopy>{{8, 2}, {8, 1}, {8, 0}}));
}

TEST_F(Skills, SkillsAcceptOnlyTheirKindOfTarget) {
    AddNpc(3, {500, 0}, kFoes);
    AddNpc(4, {900, 0}, kOwnSide, kCharMinion);
    AddPlayer(5, 5, {0, 500}, kOwnSide);
    Say(kAgentStatusChange, {5, kStatusDead});
    const std::pair<uint32_t, Numbers> kCases[] = {{0, {kOwn}}, {2, {3, 4}},  {3, {kOwn, 4}}, {5, {3}}, {8, {}},
                                                   {11, {5}},   {12, {kOwn}}, {14, {4}},      {15, {5}}};
    for (const auto& [kind, expected] : kCases) {
        Numbers fitting;
        for (AgentId agent = 0; agent < 7; ++agent)
            if (ChCliSkillTargetTest(kind, agent)) fitting.push_back(agent);
        EXPECT_EQ(fitting, expected) << kind;
    }
}

TEST_F(Skills, EffectsAreKeptWithTheirAgents) {
    Say(kCausedBuffAdded, {9, kOwn, 5, 0, 77});
    Say(kBuffAdded, {kOwn, 5, 1, 78, 2.5f});
    Say(kBuffAdded, {kOwn, 6, 2, 78, 9.f});
    Pass(1000);
    Say(kBuffExtended, {kOwn, 3, 78, 4.f});
    uint32_t caused = 0, suffered = 0;
    EXPECT_EQ(ChCliBuffSourceEnumNext(kOwn, caused)->target, 9u);
    const BuffTargetEntry effect = *ChCliBuffTargetEnumNext(kOwn, suffered);
    EXPECT_EQ(std::tuple(effect.skill, effect.level, effect.seconds, effect.startMs),
              std::tuple(5u, 3, 4.f, TimeGetMs()));
    EXPECT_FALSE(ChCliBuffTargetEnumNext(kOwn, suffered));
    Say(kBuffRemoved, {kOwn, 78});
    EXPECT_FALSE(ChCliBuffTargetEnumNext(kOwn, suffered = 0));
}

TEST_F(Skills, HeroesAndPetsTakeOrdersAndLeaveWithTheirAgents) {
    Heard left(kChCliHeroDeactivated);
    Say(kHeroActivated, {1, 9, 0, 0});  // ignored: the player doesn't have this hero yet
    EXPECT_EQ(ChCliHeroCount(), 0u);
    Say(kHeroDescribed, {1, 12, 3});
    Say(kHeroActivated, {1, 9, 0, 0});
    Say(kPetAdded, {9, kOwn, u"\x0200", 0, 0, 0});
    Say(kHeroBehaviour, {9, 2});
    Say(kHeroFlag, {9, 10.f, 20.f, 1});
    Say(kEvent, {37, 9, 13});
    EXPECT_EQ(ChCliPetGetInfo(9)->behaviour, 2u);
    EXPECT_EQ(ChCliHeroDataFind(1)->level, 13u);
    Say(kAbilitiesForgotten, {9});
    ASSERT_EQ(left.records.size(), 1u);
    EXPECT_EQ(left.records[0].flag, (AgLocation{10, 20, 1}));
    EXPECT_EQ(ChCliHeroDataFind(1)->agent, 0u);
    EXPECT_FALSE(ChCliPetGetInfo(9));

    for (AgentId agent : {9, 8})
        Say(kHeroActivated, {1, agent, 0, 0});  // the hero returns as agent 8 before agent 9 is removed
    Say(kAbilitiesForgotten, {9});
    EXPECT_EQ(ChCliHeroDataFind(1)->agent, 8u);
}

}  // namespace
