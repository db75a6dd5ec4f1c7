#include <gtest/gtest.h>

#include "Base/rtl/Log.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "test/Client/InMap.h"
#include "test/Client/NotingViews.h"

namespace {

class Characters : public ::testing::Test, public InMap {
protected:
    NotingViews views;
    NoticeListener listener;
};

TEST_F(Characters, OnlyTheCharactersAchievementsOutliveAMap) {
    MsCliSetCharacterKey({1});
    AddNpc(3, {}, kFoes);
    Say(kQuestMarkedDone, {40});
    Say(kMapGoals, {55, 1});
    Say(kStandingLimit1, {7});
    Say(kStandingLimit4, {8});
    EXPECT_EQ(ChCliGetOwnAgentId(), kOwn);
    Leave();
    EXPECT_EQ(views.Take(), "Create 3; Destroy 3; Destroy 2; ");
    EXPECT_FALSE(ChCliPlayerGetName(kOwnPlayer));
    EXPECT_EQ(ChCliGetOwnAgentId(), 0u);
    EXPECT_TRUE(ChCliGetQuestDoneBits().Get(40));
    EXPECT_EQ((Numbers{ChCliMapBitsGet(55), ChCliGetStandingMax1(), ChCliGetStandingMax4()}), (Numbers{2, 0, 8}));

    MsCliSetCharacterKey({2});
    EXPECT_FALSE(ChCliGetQuestDoneBits().Get(40)) << "another character has its own quests";
    EXPECT_EQ(ChCliMapBitsGet(55), 0u);
}

TEST_F(Characters, OnlyDescribedCharactersAppear) {
    for (uint32_t owner : {kOwnerNpc + 5, kOwnerPlayer + 5, 0x40000001u, kOwnerPlayer + kOwnPlayer}) {
        Tell(Spawn{9, {}, owner, AgKind::kCharacter, kFoes}.ToMessage());
        EXPECT_FALSE(AgAgentExists(9)) << owner;
    }
}

TEST_F(Characters, SidesFollowFromTagsAndFlags) {
    const std::tuple<uint32_t, uint32_t, ChCliAllegiance> kCases[] = {
        {kFoes, kCharHero, kAllegianceHostile},  {0x616E696D, 0, kAllegianceAnimal},
        {0x6E6F6E63, 0, kAllegianceBystander},   {kOwnSide, 0x210, kAllegianceAlly},
        {kOwnSide, 0x300, kAllegianceBystander}, {kOwnSide, 0x100, kAllegianceMinion},
        {kOwnSide, 0, kAllegianceNeutral}};
    AgentId agent = 3;
    for (auto [side, flags, allegiance] : kCases) {
        AddNpc(++agent, {}, side, flags);
        EXPECT_EQ(ChCliAgentGetAllegiance(agent), allegiance) << agent;
    }
}

TEST_F(Characters, AnAgentsOwnNameAndLevelTakePrecedence) {
    Say(kEvent, {36, 500, 20});
    AddNpc(500, {}, kFoes);
    EXPECT_EQ(ChCliAgentGetLevel(500), 20u);
    EXPECT_EQ(ChCliAgentGetNameText(500), std::u16string(u"\x0200"));
    Say(kAgentName, {500, u"\x0300"});
    EXPECT_EQ(ChCliAgentGetNameText(500), std::u16string(u"\x0300"));
    Say(kAgentForgotten, {500});
    EXPECT_EQ(ChCliAgentGetLevel(500), 5u);
    Say(kOwnName, {u"\x0400"});
    EXPECT_EQ(ChCliAgentGetNameText(kOwn), std::u16string(u"\x0400"));
    EXPECT_EQ(ChCliAgentGetNameText(77), std::u16string(u"\x0103"));
}

TEST_F(Characters, APlayerWhoLeavesKeepsOnlyTheName) {
    AddPlayer(5, 6, {}, kOwnSide);
    Heard regrouped(kChCliPlayerGroupChanged);
    Say(kGroupJoined, {5, kOwnPlayer});
    Say(kGroupJoined, {5, kOwnPlayer});
    Say(kGroupJoined, {kOwnPlayer, kOwnPlayer});
    EXPECT_EQ(regrouped.records, (Numbers{5, kOwnPlayer}));
    Say(kPlayerLeft, {5});
    EXPECT_EQ(ChCliPlayerGetAgentId(5), 0u);
    EXPECT_EQ(ChCliPlayerFindByName(u"Bob"), 5u);
    EXPECT_EQ(ChCliPlayerGetGroupBlock(kOwnPlayer).members, Numbers{kOwnPlayer});
}

TEST_F(Characters, ChatLinesNameThePlayerAndABrokenOneIsForgotten) {
    std::vector<std::u16string> lines;
    listener.Listen(kChatLine, [&](const ChatLine& line) { lines.push_back(line.text); });
    AddPlayer(5, 6, {}, kOwnSide);
    Say(kLinePiece, {u"\x0005"});
    Say(kLine, {5, 3});
    Say(kLinePiece, {u"\x0128\x010D"});
    Say(kLinePiece, {u"\x0105"});
    Say(kLine, {5, 3});
    Say(kLine, {5, 3});
    EXPECT_EQ(lines, (std::vector<std::u16string>{u"\x0128\x010A\x0BA9\x0107"
                                                  "Bob\x0001\x0001\x0002\x010A",
                                                  u""}));
}

TEST_F(Characters, ThePlayersCharacterTurnsToTheSpeakerEvenDueWest) {
    std::u16string speech;
    listener.Listen(kChCliDialogueSpeech, [&](const ChCliDialogueSpeech& said) { speech = said.text; });
    AddNpc(3, {-500, 0}, kOwnSide);
    Say(kSpeechPiece, {u"ab"});
    Say(kSpeechPiece, {u"cd"});
    Say(kSpeech, {3});
    Live(1500);
    EXPECT_EQ(speech, u"abcd");
    EXPECT_NEAR(AgGetAgentFacing(kOwn).x, -1, 1e-6);
}

TEST_F(Characters, ValuesLeftForTheNextEventAreUsedOnce) {
    for (auto [kind, value] :
         {std::pair{23, 1}, {24, 2}, {25, 3}, {22, 7}, {23, 1}, {24, 2}, {22, 7}, {28, 7}, {10, 9}})
        Say(kEvent, {kind, kOwn, value});
    Say(kAmountOfTwo, {55, kOwn, 3, 0.25f});
    Say(kAmountOfTwo, {55, kOwn, 3, 0.25f});
    EXPECT_EQ(views.Take(),
              "Emote 2 7 3; Animate 2 7 1 2; Animate 2 7 16 0; MeterChange 2 3 1 0.25 9; MeterChange 2 3 1 0.25 0; ");
    Say(kViewFlags, {2});
    Say(kEvent, {36, kOwn, 4});
    EXPECT_EQ(views.Take(), "");
}

TEST_F(Characters, PoolsRegenerateUntilDeath) {
    Say(kEvent, {41, kOwn, 480});
    Say(kEvent, {42, kOwn, 100});
    Say(kEnergyLimit, {kOwn, 0.5f, 0.1f});
    Say(kAmount, {52, kOwn, -0.25f});  // the energy falls from energyLimit, which is lower than the energy itself
    Say(kAmount, {16, kOwn, -0.1f});
    Live(1000);
    EXPECT_FLOAT_EQ(ChCliAgentGetEnergyAndHealth(kOwn).energy, 120);
    EXPECT_FLOAT_EQ(ChCliAgentGetEnergyAndHealth(kOwn).energyLimit, 288);
    EXPECT_FLOAT_EQ(ChCliAgentGetEnergyAndHealth(kOwn).health, 90);
    Say(kAgentStatusChange, {kOwn, kStatusDead});
    Say(kEvent, {41, kOwn, 500});
    Live(1000);
    EXPECT_EQ(ChCliAgentGetEnergyAndHealth(kOwn).energyLimit, 0);
}

TEST_F(Characters, EquipmentCanChangeWhileItsItemIsUnknown) {
    ConstLoadTable(ConstFile::kCostumeHeads, "row\tcomposites\tvalue\n1\t100 0 0 0 0 0 0 0 0 0\t5\n");
    Heard dropped(kChCliBundleDropped);
    Say(kItemBasics, {7, 100, 45});
    Say(kItemBasics, {8, 101, 6});
    Say(kWornItem, {kOwn, 8, 7});
    Say(kWornItem, {kOwn, 0, 8});
    EXPECT_EQ(ChCliAgentGetBundle(kOwn), 8u);
    Say(kItemExchanged, {0, 7});
    Say(kItemExchanged, {0, 8});
    Say(kWornItem, {kOwn, 0, 999});
    Say(kWornItem, {kOwn, 8, 0});
    Say(kWornItem, {kOwn, 3, 999});
    EXPECT_EQ(views.Take(), "Aura 2 5 1; Equip 2 8; Equip 2 0; Equip 2 0; Aura 2 5 0; Unequip 2 8; Equip 2 5; ");
    EXPECT_EQ(dropped.records, Numbers{kOwn});
    EXPECT_EQ(ChCliAgentGetViewSlotItem(kOwn, 5), 999u);
}

TEST_F(Characters, SidesAreRankedAroundTheWatchedPlace) {
    std::vector<Numbers> rankings;
    listener.Listen(kChCliSidesByInterest, [&](ChCliList sides) { rankings.emplace_back(sides.begin(), sides.end()); });
    AddPlayer(5, 5, {3000, 0}, kFoes);
    AddPlayer(6, 6, {3500, 0}, kFoes);
    AddNpc(7, {3000, 500}, 1);
    Say(kAgentToWatch, {kOwn, 0});
    Say(kMapMarker, {4, 3000.f, 0.f});
    Say(kMarkerToWatch, {4, 0});
    Live(5000);
    EXPECT_EQ(rankings, (std::vector<Numbers>{{kOwnSide, kFoes}, {kFoes, kOwnSide}, {kFoes, kOwnSide}}));
}

TEST_F(Characters, VendorsUseUpTheLists) {
    std::vector<Numbers> opened;
    listener.Listen(kChCliVendorOpened, [&](const ChCliVendor& vendor) {
        Numbers& words = opened.emplace_back(Numbers{vendor.kind, vendor.agent, vendor.isVendorNew, vendor.numbers[0]});
        words.insert(words.end(), vendor.list.begin(), vendor.list.end());
        for (auto [id, isMarked] : vendor.choices) words.insert(words.end(), {id, isMarked});
    });
    Say(kVendorChosen, {9});
    Say(kVendorList, {Numbers{4}});
    Say(kVendorWithChoices, {11});
    Say(kVendorWithText, {1, u"\x0200"});  // ignored, because kVendorWithChoices has used up the list
    Say(kVendorList, {Numbers{7, 1}});
    Say(kVendorListByNumber, {2, Numbers{99}});
    Say(kSkillsToCapture, {Numbers{2, 3}});  // adds to the same list
    Say(kVendorWithText, {1, u"\x0200"});
    Say(kVendorListByNumber, {3, Numbers{0x80000005}});
    Say(kVendorWithChoices, {10});
    EXPECT_EQ(opened, (std::vector<Numbers>{{1, 9, 1, 7, 1, 2, 3}, {10, 9, 0, 0, 5, 1}}));
}

TEST_F(Characters, ASpecialRewardMustComeAlone) {
    Numbers counts;
    listener.Listen(kChCliMissionCompleted,
                    [&](const ChCliCompletion& completion) { counts.push_back(uint32_t(completion.rewards.size())); });
    for (uint32_t firstKind : {ChCliReward::kExperienceAndGold, 1u}) {
        Say(kMissionReward, {firstKind, 100});
        Say(kMissionReward, {2, 50});
        Say(kMissionCompleted, {3});
    }
    EXPECT_EQ(counts, Numbers{2});
}

TEST_F(Characters, AMessageWithANumberPastItsTableIsDropped) {
    static uint32_t s_problems;
    constexpr LogCallback kCount = [](int level, const char16_t*) { s_problems += level == kLogProblem; };
    Numbers skills(107);
    skills.back() = 1 << 18;
    constexpr AppearanceWord kNobody = 11 << 20;
    const Bytes kMessages[] = {Message(kWornItem, {kOwn, 9, 1}),
                               Message(kSkillSlotSwitched, {kOwn, 8, 1}),
                               Message(kPropAnimation, {1, 26}),
                               Message(kMannequinDressed, {0, 0, 6}),
                               Message(kMannequinDressed, {0, kNobody}),
                               Message(kPlayerDescribed, {7, 9, kNobody}),
                               Message(kPlayerDescribed, {7, 9, 3u << 30}),
                               Message(kMercenaryDescribed, {3, 1, 1, 1, 1, 0, 0, 0, kNobody}),
                               Message(kEvent, {0, kOwn, kNobody}),
                               Message(kScreenTint, {1, 9}),
                               Message(kScoreTable, {0x10000, 0}),
                               Message(kExploredGridBegins, {8224, 16, 0}),
                               Message(kExploredGridBegins, {33, 16, 0}),
                               Message(kExploredGridBegins, {32, 16, 0x100001}),
                               Message(kQuestMarkedDone, {0x100000}),
                               Message(kSkillGained, {1, 0x10000}),
                               Message(kSkillSlot, {kOwn, 0, 3410}),
                               Message(kSkillsOwned, {skills}),
                               Message(kHeroDescribed, {0}),
                               Message(kHeroDescribed, {38}),
                               Message(kProfessionChange, {kOwn, 11}),
                               Message(kAttributeRank, {kOwn, 20, 13, 13}),
                               Message(kAllAttributeRanks, {kOwn, Numbers{51, 1, 1}}),
                               Message(kAgentTransformed, {kOwn, 3}),
                               Message(kMinionAdded, {3, 0, kOwnerNpc}),
                               Message(kAmount, {34, kOwn, 1.5f}),
                               Message(kAmount, {44, kOwn, NAN}),
                               Message(kEvent, {42, kOwn, 0}),
                               Message(kEventOfTwo, {14, kOwn, 5, 1}),
                               Message(kEvent, {48, kOwn, 0}),
                               Message(kEventOfTwo, {60, kOwn, 0, 0}),
                               Message(kShake, {-1.0f, 1.0f}),
                               Message(kShakeNearAgent, {1.0f, -1.0f, kOwn}),
                               Message(kMissionCompleted, {4}),
                               Message(kWindowOpened, {kOwn, 2, 13}),
                               Message(kAgentColourAndSize, {kOwn, 0x05000000}),
                               Message(kPlayerName, {0x10000, u"Eve"}),
                               Message(kQuestDetails, {1}),
                               Message(kExploredGridPiece, {Numbers{1}})};
    LogAddCallback(kCount);
    for (const Bytes& message : kMessages) {
        s_problems = 0;
        EXPECT_TRUE(Tell(message));
        EXPECT_EQ(s_problems, 1u) << Hex(message);
    }
    LogRemoveCallback(kCount);
    Say(kEvent, {36, kOwn, 4});
    EXPECT_EQ(views.Take(), "Level 2 4; ");
}

}  // namespace
