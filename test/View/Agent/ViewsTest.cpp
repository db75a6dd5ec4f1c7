// Views in the world: moving, fading, being pointed at and chosen.
#include <gtest/gtest.h>

#include "Engine/Model/MdlRec.h"
#include "test/View/Agent/ViewWorld.h"

namespace {

class AgentsInView : public testing::Test, public ViewWorld {};

TEST_F(AgentsInView, ACharacterRunsAfterItsAgentAndStands) {
    AvCharView& wolf = AddFighter(10, {100, 0});
    Say(kAgentMoves, {10, 100.f, 600.f, 0, 0});
    Watch(1.2f);
    EXPECT_EQ(wolf.motion.State(), CharState::kRun);
    EXPECT_NEAR(wolf.Facing().y, 1, 0.001f);
    for (int i = 0; i < 10; ++i) {
        Frame(0.0003f);  // several pictures within a millisecond
        EXPECT_EQ(wolf.motion.State(), CharState::kRun);
    }
    Watch(2);
    EXPECT_EQ(wolf.motion.State(), CharState::kIdle);
    EXPECT_EQ(wolf.Location(), (MapPoint{100, 600}));
}

TEST_F(AgentsInView, TheyAreDressedAtOnceWhileTheMapAppearsHoweverSlowly) {
    Reenter(kTown);
    for (int picture = 0; picture < 5; ++picture) Frame(2);
    EXPECT_TRUE(AvMapHasJustAppeared());
    Watch(3);
    EXPECT_FALSE(AvMapHasJustAppeared());
}

TEST_F(AgentsInView, TheyFadeWithDistanceFromTheLimitThatTheCameraSets) {
    AvCharView& wolf = AddFighter(10, {0, 100});
    const struct {
        uint8_t limit;
        float distance;
        int alpha;
    } cases[] = {{255, 4750, 255}, {255, 4800, 204}, {255, 4900, 102}, {255, 5001, 0}, {128, 4875, 64}, {0, 300, 0}};
    for (const auto& [limit, distance, alpha] : cases) {
        AvSetAgentAlphaLimit(10, limit);
        camera.eye = wolf.Position() + Vec3{0, -distance, 0};
        Watch(0.15f);
        EXPECT_EQ(wolf.Alpha(), alpha) << distance;
    }
}

TEST_F(AgentsInView, TheMousePicksTheNearestThatTheMaskMeans) {
    camera = {{-300, 200, -140}, {0, 200, -140}};
    AddFighter(10, {400, 200});
    AddFighter(11, {200, 200}, kOwnSide);
    EXPECT_EQ(AvPickAgent(kAvCharacters, {0, 0}), 11u);
    EXPECT_EQ(AvPickAgent(kAvHostiles, {0, 0}), 10u);
    EXPECT_TRUE(AvAgentLookup(10)->Has(kAvIsHovered));
    EXPECT_EQ(AvPickAgent(kAvHostiles, {0.5f, 0}), 0u);
    EXPECT_FALSE(AvAgentLookup(10)->Has(kAvIsHovered));
    EXPECT_FALSE(AvPick(kAvCharacters, {{400, 900, -500}, {0, 0, 1}}));
}

TEST_F(AgentsInView, ANameIsFramedWhileItIsPointedAt) {
    Heard shown(kAvNameShown), changed(kAvNameChanged);
    Heard hidden(kAvNameHidden);
    AvSetNearNameMask(kAvHostiles);
    AddFighter(17, {100, 0});
    AvSelectSetHighlight(17);
    AvSelectSetHighlight(0);
    ASSERT_EQ(shown.records.size(), 1u);
    ASSERT_EQ(changed.records.size(), 2u);
    auto looks = [](const AvNamePlate& it) {
        return std::tuple(it.hasBackground, it.sortKey, it.nameColor, it.nameTextFlags);
    };
    EXPECT_EQ(looks(changed.records[0]), std::tuple(true, -4, 0xFFFF0000u, 0x100u));
    EXPECT_EQ(looks(changed.records[1]), std::tuple(false, -6, 0xC0FF0000u, 0u));
    AvHideAgents();
    EXPECT_EQ(hidden.records, std::vector<AgentId>{17});
}

TEST_F(AgentsInView, PlayersBearTheTagOfTheirGuildUnlessItIsHidden) {
    const AvCharView& own = *AvCharLookup(kOwn);
    auto bearsTag = [&] { return std::u16string(own.GetDisplayName()) != ChCliAgentGetNameText(kOwn); };
    EXPECT_FALSE(bearsTag());
    Say(kGuildDescribed, {1, 1, 0, 0, 0, u"Keepers", u"T", 40});
    Say(kEvent, {30, kOwn, 1});
    EXPECT_TRUE(bearsTag());
    Say(kOwnGuildTagHidden, {1});
    EXPECT_FALSE(bearsTag());
}

TEST_F(AgentsInView, MasksTellTheLivingFromTheDead) {
    for (AgentId dead : {10, 11}) Say(kAgentStatus, {dead, kStatusDead});
    const AvCharView &deadFoe = AddFighter(10, {100, 0}), &deadAlly = AddFighter(11, {100, 50}, kOwnSide);
    const AvCharView &foe = AddFighter(12, {100, 100}), &ally = AddFighter(13, {100, 150}, kOwnSide);
    EXPECT_FALSE(deadFoe.Filter(0x40026DB));
    EXPECT_EQ(deadAlly.Filter(0x40026DB), kAvRanksLast);
    EXPECT_EQ(foe.Filter(0x40026DB), kAvRanksFirst);
    EXPECT_TRUE(foe.Filter(0x1F808));
    EXPECT_FALSE(ally.Filter(0x1F808));
}

TEST_F(AgentsInView, TheAutomaticTargetIsAheadAndGivesWayToTheChosenOne) {
    AddFighter(10, {600, 0});
    AddFighter(11, {0, 150});
    AddFighter(12, {50, 50}, kOwnSide);
    AvSelectSetAutoInView(true);
    EXPECT_EQ(AvSelectGetTarget(), 10u);
    AvSelectSetTarget(12);
    EXPECT_TRUE(AvAgentLookup(12)->Has(kAvIsTarget) && AvAgentLookup(10)->Has(kAvIsSecondTarget));
    AvSelectSetTarget(11);
    EXPECT_FALSE(AvAgentLookup(10)->Has(kAvIsSingledOut));

    Say(kAgentRemoved, {11});
    Watch(0.5f);
    EXPECT_EQ(AvSelectGetTarget(), 10u);
    AddFighter(11, {0, 150});
    EXPECT_EQ(AvSelectGetTarget(), 11u);

    Say(kAgentStatusChange, {11, kStatusDead});
    Watch(0.5f);
    Say(kAgentRemoved, {11});
    AddFighter(11, {0, 150});
    EXPECT_EQ(AvSelectGetExplicitTarget(), 0u) << "the number may belong to somebody else by now";
}

TEST_F(AgentsInView, ANameIsClearOfTheHealthBarFromTheFirstPicture) {
    AddFighter(10, {100, 0});
    const float without = AvGetAgentNameHeight(10);
    AvSelectSetTarget(10);
    EXPECT_GT(AvGetAgentNameHeight(10), without + 20);
}

TEST_F(AgentsInView, CyclingGoesOutwardsWrapsAndLeadsBack) {
    AddFighter(10, {900, 0});
    AddFighter(11, {300, 0});
    AddFighter(12, {0, 600});
    EXPECT_EQ(AvSelectCycleFirst(kAvHostiles), 11u);
    for (AgentId next : {12, 10, 11}) EXPECT_EQ(AvSelectCycleNext(kAvHostiles), next);
    for (AgentId previous : {10, 12}) EXPECT_EQ(AvSelectCyclePrevious(kAvHostiles), previous);
    EXPECT_EQ(AvSelectCycleNext(kAvItems), 0u);
    EXPECT_EQ(AvSelectGetTarget(), 0u);
}

TEST_F(AgentsInView, WhatIsHeldDecidesTheStance) {
    const AvCharView& fighter = AddFighter(10, {100, 0});
    const struct {
        uint32_t slot, type;
        CharStance stance;
    } steps[] = {{kEquipMainHand, kItemTypeBow, CharStance::kBow},
                 {kEquipMainHand, kItemTypeAxe, CharStance::kOneHanded},
                 {kEquipOffHand, kItemTypeShield, CharStance::kShield},
                 {kEquipMainHand, kItemTypeSpear, CharStance::kSpear}};
    for (const auto& [slot, type, stance] : steps) {
        Equip(10, slot, kArrow, type);
        Frame();
        EXPECT_EQ(fighter.heldItems.Stance(), stance) << type;
    }
    Say(kAgentStatusChange, {10, 0x50000});  // with this status, the character holds a blade instead
    Frame();
    EXPECT_EQ(fighter.heldItems.Stance(), CharStance::kOneHanded);
    EXPECT_FALSE(fighter.look.MainHandModel());
    Say(kAgentStatusChange, {10, 0});
    Frame();
    EXPECT_TRUE(fighter.look.MainHandModel());
}

TEST_F(AgentsInView, ATransformationInMidSwingEndsInTheOldBody) {
    const AvCharView& fighter = AddFighter(10, {100, 0});
    Say(kNpcDescribed,
        {50, uint32_t(kSpark), 0, 0xC8000000, 0, 0, 1, 5, u"\x0200"});  // a body twice as large, with one sequence
    Say(kEventOfTwo, {4, 10, kOwn, 0});
    AvSelectSetHighlight(10);
    Frame();
    auto isBright = [&] { return std::ranges::count(ModelGet(fighter.Model()).effects, kAvHighlightLook) != 0; };
    EXPECT_TRUE(isBright());
    Say(kAgentTransformed, {10, 50});
    Watch(1);
    EXPECT_EQ(fighter.Height(), 144);
    AvSelectSetHighlight(0);
    Say(kAgentTransformed, {10, 0});
    Frame();
    EXPECT_EQ(fighter.Height(), 72);
    EXPECT_FALSE(isBright());
}

TEST_F(AgentsInView, AgentsWhoseFilesArriveLateArePillarsUntilThen) {
    constexpr uint32_t kLateWolf = 70, kLateChest = 71;
    AvCharView& wolf = AddFighter(10, {100, 0}, kFoes, File(kLateWolf));
    Say(kGadgetType, {1, kLateChest, 2, 50, u"\x0200"});
    Tell(Spawn{20, {300, 0}, 1, AgKind::kGadget}.ToMessage());
    Frame();
    const AvAgentView& chest = *AvAgentLookup(20);
    EXPECT_FALSE(ModelIsBuilt(wolf.Model()) || ModelIsBuilt(chest.Model()));

    const std::string shape = std::string(kFigure) + "sequence ustdidl 2\n";
    for (uint32_t file : {kLateWolf, kLateChest}) files.Put(file, ModelCompile(shape));
    Frame();
    EXPECT_TRUE(ModelIsBuilt(wolf.Model()) && ModelIsBuilt(chest.Model()));
    EXPECT_EQ(wolf.Height(), 72);
    EXPECT_EQ(chest.Height(), 36);
    EXPECT_EQ(wolf.motion.SequenceId(), NameKey("ustdidl"));

    constexpr uint32_t kMarkersFile = 999;
    Say(kEvent, {11, 10, 0});
    Frame();
    EXPECT_FALSE(wolf.attachments.Has(CharAttachment::kMarker));
    files.Put(kMarkersFile, ModelCompile(shape));
    Frame();
    EXPECT_TRUE(wolf.attachments.Has(CharAttachment::kMarker));

    constexpr uint32_t kBrokenFile = 72, kPartnerFile = 73;
    wolf.attachments.AttachIfMissing(CharAttachment::kRightHand, kBrokenFile);
    wolf.effectModels.Show({.file = kPartnerFile, .role = CharEffectModel::Role::kDancePartner});
    Frame();
    files.Put(kBrokenFile, "no model");
    files.Put(kPartnerFile, ModelCompile(shape));
    EXPECT_EQ(AvGhostCount(), 0u);
    Frame();
    // A broken model doesn't keep the next one out.
    wolf.attachments.AttachIfMissing(CharAttachment::kRightHand, kSpark);
    EXPECT_TRUE(wolf.attachments.Has(CharAttachment::kRightHand));
    EXPECT_EQ(AvGhostCount(), 1u);
}

TEST_F(AgentsInView, ABodyThatArrivesLateTakesOverThePillarsAttachmentsAndDance) {
    constexpr uint32_t kLateWolf = 70, kDance = 1;
    ConstLoadTable(ConstFile::kAuras, "row\tfile\n1\t3\n");
    const AvCharView& wolf = AddFighter(10, {100, 0}, kFoes, File(kLateWolf));
    Say(kEvent, {11, 10, 1});
    Say(kEvent, {6, 10, 1});
    Say(kEvent, {28, 10, kDance});
    Watch(3);
    files.Put(kLateWolf, ModelCompile(std::string(kFigure) + "sequence 1 1\nsequence ustdidl 2\n"));
    Frame();
    ASSERT_TRUE(ModelIsBuilt(wolf.Model()));
    EXPECT_TRUE(wolf.attachments.Has(CharAttachment::kMarker));
    EXPECT_TRUE(wolf.attachments.Has(CharAttachment::kAura));
    EXPECT_EQ(std::pair(wolf.motion.State(), wolf.motion.SequenceId()), std::pair(CharState::kGestureLoop, kDance));
}

TEST_F(AgentsInView, ARemovedObjectStaysUntilItsOwnParticlesAreGone) {
    constexpr uint32_t kSmoke = 71;
    files.Put(kSmoke, ModelCompile("material a 1\nparticles a size 1 life 1 1\n"
                                   "emitter sphere root 0 0 0 every 0.05 radius 0 1"));
    AvCharView& wolf = AddFighter(10, {100, 0});
    for (int i = 0; i < 2; ++i) {
        wolf.attachments.AttachIfMissing(CharAttachment::kAura, kSmoke);
        Watch(0.6f);
        wolf.attachments.Remove(CharAttachment::kAura);
    }
    Watch(0.6f);  // now the first one is gone
    EXPECT_TRUE(wolf.attachments.Has(CharAttachment::kAura));
    Watch(0.6f);
    EXPECT_FALSE(wolf.attachments.Has(CharAttachment::kAura));
}

TEST_F(AgentsInView, LootAppearsOnceItsHolderIsDeadOpenOrGone) {
    auto drop = [&](AgentId agent, AgentId holder) {
        Say(kItemDescribed, {agent, uint32_t(kSpark), 30, 0, 0, 0, 0, 0, 1, 1, 1, u"\x0200", 0});
        Say(kItemHolder, {agent, holder});
        Tell(Spawn{agent, {100, 0}, agent, AgKind::kItem}.ToMessage());
        Watch(0.5f);
    };
    auto isSeen = [&](AgentId agent) { return Watch(0.5f), AvAgentLookup(agent)->Has(kAvIsDrawn); };
    for (AgentId holder : {10, 11}) AddFighter(holder, {100, 0});
    drop(20, 10);
    drop(21, 11);
    EXPECT_FALSE(isSeen(20) || isSeen(21));
    Say(kAgentStatusChange, {10, kStatusDead});
    Say(kAgentRemoved, {11});
    EXPECT_TRUE(isSeen(20) && isSeen(21));
    drop(22, 10);
    EXPECT_TRUE(isSeen(22));

    constexpr uint32_t kClosed = 0, kOpen = 1;
    Say(kGadgetType, {1, uint32_t(kTrap), 2, 100, u"\x0200"});
    Tell(Spawn{12, {300, 0}, 1, AgKind::kGadget}.ToMessage());
    Frame();
    for (uint32_t state : {kOpen, kClosed}) Say(kGadgetSwitched, {12, state});  // closed again before it has opened
    Watch(1);
    drop(23, 12);
    EXPECT_FALSE(isSeen(23));
    Say(kGadgetSwitched, {12, kOpen});
    Watch(0.5f);
    EXPECT_TRUE(isSeen(23));

    Say(kItemPickedUp, {22, kOwn});  // the item's view outlasts its agent, until another agent gets the number
    Say(kAgentRemoved, {22});
    Frame();
    EXPECT_EQ(AvGetAgentKind(22), kAvKindItem);
    AddFighter(22, {100, 0});
    EXPECT_EQ(AvGetAgentKind(22), kAvKindCharacter);
}

TEST_F(AgentsInView, AMapCanBeLeftInTheMiddleOfEverything) {
    AddFighter(10, {100, 0});
    AvSelectSetTarget(10);
    files.Put(9097, ModelCompile("material m 31\nuse m\nbox 0 0 0 9 9 9\nsequence 0 1"));
    AvSelectPlaceMarker({50, 50});
    Say(kEventOfTwo, {4, 10, kOwn, 0});
    Say(kMissileLaunched, {10, 400.f, 0.f, 0, 1.f, uint32_t(kArrowEffect), 7, 0});
    Frame();
    ASSERT_EQ(AvGhostCount(), 1u);
    Reenter(kTown);
    EXPECT_EQ(AvGhostCount() + AvSelectGetTarget() + AvGetAgentKind(10), 0u);
}

}  // namespace
