// What the server reports, and when the player sees it.
#include <gtest/gtest.h>

#include "Engine/Model/MdlMaterial.h"
#include "View/Marks/AvProj.h"
#include "View/Marks/AvStreak.h"
#include "test/View/Agent/ViewWorld.h"

namespace {

using enum CharState;

class Reports : public testing::Test, public ViewWorld {
protected:
    static constexpr AgentId kWolf = 10, kOther = 11;

    Reports() { Say(kEvent, {42, kOwn, 480}); }
    void Blow(AgentId attacker, AgentId victim, float change = -0.1f) {
        Say(kEventOfTwo, {4, attacker, victim, 0});
        Say(kEvent, {1, attacker, 0});
        Say(kAmountOfTwo, {16, victim, attacker, change});
    }
    void Cast(AgentId caster, float seconds) {
        Say(kAmount, {61, caster, seconds});
        Say(kEventOfTwo, {60, caster, kOwn, 1});
    }
    static float Health(AgentId agent) { return AvGetHealthMeter(agent).fraction; }

    AvCharView& wolf = AddFighter(kWolf, {100, 0});
    Heard<AvModelFloat> numbers{kAvFloatingNumber};
};

TEST_F(Reports, DamageShowsWhenTheBlowLands) {
    Blow(kWolf, kOwn);
    Frame();
    EXPECT_EQ(wolf.motion.State(), kAttackHold);
    EXPECT_EQ(FramesUntil([&] { return wolf.motion.State() == kAttack; }), 8);
    Watch(0.45f);
    EXPECT_TRUE(numbers.records.empty());
    EXPECT_EQ(Health(kOwn), 1);

    Frame();
    ASSERT_EQ(numbers.records.size(), 1u);
    EXPECT_EQ(numbers.records[0].value, -48);
    EXPECT_EQ(numbers.records[0].relatedAgent, kWolf);
    EXPECT_FLOAT_EQ(Health(kOwn), 0.9f);

    Watch(1);
    EXPECT_TRUE(wolf.motion.IsEngaged());
    Watch(4);
    EXPECT_FALSE(wolf.motion.IsEngaged());
}

TEST_F(Reports, ASlowSwingIsHurried) {
    AvCharView& slow = AddFighter(kOther, {100, 50}, kFoes, kSlowFighter);
    Blow(kOther, kOwn);
    Frame();
    EXPECT_EQ(slow.motion.State(), kAttack);
    EXPECT_NEAR(slow.motion.PlaybackSpeed(), 1.143f, 0.001f);
}

TEST_F(Reports, AFighterWhoHasFallenBehindCatchesUp) {
    Blow(kWolf, kOwn);
    Blow(kWolf, kOwn);
    Update(3);
    EXPECT_EQ(numbers.records.size(), 1u);  // the last blow is still being struck
    Watch(1);
    EXPECT_FLOAT_EQ(Health(kOwn), 0.8f);
}

TEST_F(Reports, NobodyIsHeldUpByALongFrame) {
    Say(kEvent, {28, kWolf, 1});
    Update(7);
    EXPECT_EQ(wolf.motion.State(), kGestureLoop);
    EXPECT_FALSE(HasLogged("congestion"));
}

TEST_F(Reports, DeferredCallsWaitForAllBeforeThem) {
    static int s_calls;
    s_calls = 0;
    Views().AvDefer([] { ++s_calls; });
    EXPECT_EQ(s_calls, 1);
    Blow(kWolf, kOwn);
    Views().AvDefer([] { ++s_calls; });
    EXPECT_EQ(FramesUntil([] { return s_calls == 2; }), 19);
}

TEST_F(Reports, ACastIsHeldUntilItsTimeOrBrokenOff) {
    Heard finished(kAvSkillFinished), interrupted(kAvSkillInterrupted);
    Cast(kWolf, 2.02f);
    Say(kEvent, {58, kWolf, 0});
    Frame();
    EXPECT_EQ(wolf.motion.State(), kChannelAtTarget);
    EXPECT_EQ(FramesUntil([&] { return wolf.motion.State() == kCastLongAtTarget; }), 31);
    EXPECT_EQ(FramesUntil([&] { return !finished.records.empty(); }), 10);

    Cast(kWolf, 2);
    Watch(0.5f);
    Say(kEvent, {59, kWolf, 0});
    Watch(3);
    EXPECT_EQ(interrupted.records.size(), 1u);
    EXPECT_EQ(finished.records.size(), 1u);
    EXPECT_LE(wolf.motion.State(), kReadyFidget);
}

TEST_F(Reports, AnArrowsDamageShowsWhenItLands) {
    Say(kMissileLaunched, {kWolf, -400.f, 0.f, 0, 1.02f, uint32_t(kArrowEffect), 7, 0});
    Say(kMissileHits, {kWolf, 7, 0});
    Say(kAmountOfTwo, {16, kOwn, kWolf, -0.1f});
    EXPECT_EQ(FramesUntil([] { return AvProjCount() == 1; }), 2);
    EXPECT_EQ(FramesUntil([&] { return !numbers.records.empty(); }), 21);
    EXPECT_EQ(AvProjCount(), 0u);
}

TEST_F(Reports, AnArrowFliesHeadFirstAndDragsOneStreak) {
    MdlSuspendReadiness(true);
    AvProjLaunch({kArrow, {0, 0, -160}, {600, 0, -124}, 1, 2});
    Watch(0.5f);
    EXPECT_EQ(AvStreakCount(), 1u);
    std::vector<HGrModel> drawn;
    AvProjDraw(drawn, 0);
    MdlSuspendReadiness(false);
    ASSERT_EQ(drawn.size(), 1u);
    EXPECT_LT(GrModelsGetExtentAround(drawn, {1000, 0}).radius, 700)
        << "the shaft is ahead of the arrow's position, (300, 0)";
}

TEST_F(Reports, ATrapsBurstShowsWhereAndWhenItsShotLands) {
    Say(kGadgetType, {1, uint32_t(kTrap), 2, 100, u"\x0200"});
    Tell(Spawn{20, {300, 0}, 1, AgKind::kGadget}.ToMessage());
    Frame();
    Say(kGadgetShoots, {20});
    Say(kMissileLaunched, {20, 0.f, 0.f, 0, 0.52f, uint32_t(kArrowEffect), 9, 0});
    Say(kMissileHits, {20, 9, 0});
    Say(kEffectAtPlace, {0.f, 0.f, 0, uint32_t(kSparkEffect), 0, 0, 0});
    EXPECT_NEAR(FramesUntil([] { return AvGhostCount() == 1; }), 17, 1);
}

// While the window is minimized, the views are updated, but not drawn.
TEST_F(Reports, NothingGathersInAMinimizedWindow) {
    constexpr uint32_t kFlames = 71, kFlamesEffect = 4;
    files.Put(kFlames, ModelCompile("attach 0x8EBF\n" + std::string(kFigure) + "sequence 0 1"));
    ConstLoadTable(ConstFile::kEffects, "row\tfile\n2\t4\n4\t71\n");
    ConstLoadTable(ConstFile::kStreaks, "row\tsegments\tfade\talpha\n1\t64\t0.3\t120\n");
    Equip(kWolf, kEquipMainHand, kArrow, kItemTypeAxe);
    Frame();
    auto countAttached = [&] { return ModelGet(wolf.Model()).links[0].children.size(); };
    const size_t before = countAttached();
    auto fight = [&](uint32_t shot) {
        Blow(kWolf, kOwn);
        Say(kEvent, {21, kWolf, kFlamesEffect});
        Say(kMissileLaunched, {kWolf, -400.f, 0.f, 0, 0.5f, uint32_t(kArrowEffect), shot, 0});
        Say(kMissileHits, {kWolf, shot, 0});
    };

    for (uint32_t shot = 1; shot <= 3; ++shot) {
        fight(shot);
        for (int i = 0; i < 60; ++i) Update();
    }
    EXPECT_EQ(countAttached(), before);
    EXPECT_EQ(AvProjCount(), 0u);
    EXPECT_EQ(AvStreakCount(), 0u);

    Frame();
    fight(4);
    EXPECT_NE(FramesUntil([&] { return countAttached() > before; }), -1);
    EXPECT_NE(FramesUntil([&] { return AvProjCount() > 0; }), -1);
}

TEST_F(Reports, EffectsWithoutAFileAreLeftOut) {
    Say(kEvent, {11, kWolf, 0});
    Say(kEvent, {21, kWolf, uint32_t(kMissingEffect)});
    Watch(0.2f);
    EXPECT_FALSE(wolf.attachments.Has(CharAttachment::kMarker) || AvGhostCount());
    Say(kEvent, {11, kWolf, 1});
    Say(kEffectAtPlace, {0.f, 0.f, 0, uint32_t(kSparkEffect), 0, 0, 0});
    Watch(0.2f);
    EXPECT_TRUE(wolf.attachments.Has(CharAttachment::kMarker) && AvGhostCount() == 1);
}

TEST_F(Reports, AKnockedDownCharacterStandsUpWhenTheTimeIsUp) {
    Say(kAmount, {63, kWolf, 2.02f});
    Frame();
    EXPECT_EQ(wolf.motion.State(), kFall);
    EXPECT_EQ(FramesUntil([&] { return wolf.motion.State() == kGetUp; }), 21);
    EXPECT_NEAR(FramesUntil([&] { return wolf.motion.State() == kIdle; }), 20, 1);
}

TEST_F(Reports, AGestureThatLoopsGoesOn) {
    Say(kEvent, {28, kWolf, 1});
    Watch(4.5f);
    EXPECT_EQ(wolf.motion.State(), kGestureLoop);
}

TEST_F(Reports, ACorpseDelaysNobodyAndRisesAgain) {
    camera.target.x = -600;  // the camera looks away, so the wolf has no shadow
    Update(31);
    Say(kAgentStatusChange, {kWolf, kStatusDead});
    Watch(1.5f);
    EXPECT_EQ(wolf.motion.State(), kDying);
    Say(kWornItem, {kWolf, 0, 0});
    Watch(6);
    EXPECT_FALSE(HasLogged("congestion"));

    Say(kAgentStatusChange, {kWolf, 0});
    Frame();
    EXPECT_EQ(wolf.motion.State(), kRevive);
}

TEST_F(Reports, ADeathIsReportedOnceWheneverTheBodyChanges) {
    constexpr uint32_t kBeetle = 5, kOwnBody = 0;
    Say(kNpcDescribed, {kBeetle, uint32_t(kFighter), 0, 0x64000000, 0, 0, 1, 5, u"\x0200"});
    const struct {
        const char* name;
        uint32_t message;
        std::vector<MessageValue> values;
    } changes[] = {
        {"a transformation begins", kAgentTransformed, {kOwn, kBeetle}},
        {"the transformation ends", kAgentTransformed, {kOwn, kOwnBody}},
        {"new looks", kLooksChanged, {kOwn}},
    };
    for (const float seconds : {0.3f, 3.0f}) {  // during the fall, and after it
        for (const auto& [name, message, values] : changes) {
            Heard died(kAvControlledAgentDied);
            Say(kAgentStatusChange, {kOwn, 0x10});
            Watch(seconds);
            Say(message, values);
            Watch(3);
            EXPECT_EQ(died.count, 1u) << name << " after " << seconds;
            Say(kAgentStatusChange, {kOwn, 0});
        }
    }
}

TEST_F(Reports, ACharacterWhoIsRaisedBeforeFallingKeepsStanding) {
    AddFighter(kOther, {100, 50});
    Say(kAgentStatusChange, {kWolf, kStatusDead});
    Cast(kOther, 1);
    Say(kEvent, {58, kOther, 0});
    Say(kAgentStatusChange, {kWolf, 0});
    Watch(2);
    EXPECT_FALSE(wolf.IsDead());
    EXPECT_EQ(wolf.motion.State(), kIdle);
}

TEST_F(Reports, WhatIsReportedBeforeAViewExistsIsShownByIt) {
    Say(kAgentStatus, {kOther, kStatusDead});
    Say(kEvent, {36, kOther, 17});
    EXPECT_EQ(AddFighter(kOther, {100, 50}).motion.State(), kDead);
    EXPECT_EQ(AvGetAgentLevel(kOther), 17);
    Say(kAgentRemoved, {kOther});
    Frame();
    EXPECT_FALSE(AvAgentIsKnown(kOther));

    constexpr uint32_t kHoldsBlade = 0x50000;
    Say(kAgentStatus, {kOther, kHoldsBlade});
    EXPECT_EQ(AddFighter(kOther, {100, 50}).heldItems.Stance(), CharStance::kOneHanded);
}

TEST_F(Reports, ImpossibleReportsAreDropped) {
    Say(kAttackTiming, {kWolf, -1.f, 1.f});
    Say(kAmount, {63, kWolf, -2.f});
    Say(kMissileLaunched, {kWolf, 400.f, 0.f, 0, -1.f, uint32_t(kArrowEffect), 7, 0});
    Say(kMissileLaunched, {kWolf, 400.f, 0.f, 0, 1.f, 2077, 7, 0});
    Say(kEventOfTwo, {4, kOwn, kWolf, 0});  // dropped: the wolf has no attack time
    Frame();
    EXPECT_EQ(wolf.motion.State(), kIdle);
    EXPECT_EQ(AvCharLookup(kOwn)->motion.State(), kIdle);

    Say(kEvent, {42, kOwn, 0xFFFFFFFF});
    Blow(kWolf, kOwn, -1000);
    EXPECT_EQ(FramesUntil([&] { return !numbers.records.empty(); }), 19);
}

TEST_F(Reports, PeopleFidgetAgainWhateverHasHappened) {
    const auto fidgets = [&] { return wolf.motion.State() == kFidget; };
    const std::pair<const char*, std::function<void()>> interruptions[] = {
        {"a cinematic",
         [&] {
             Say(kCinematicWithoutScript, {0});
             Watch(1);
             Say(kCinematicCutShort);
             CiCliUpdate(0);
         }},
        {"a death",
         [&] {
             Say(kAgentStatusChange, {kWolf, kStatusDead});
             Watch(3);
             Say(kAgentStatusChange, {kWolf, 0});
         }},
        {"a full sequence queue",
         [&] {
             Watch(30);
             Cast(kWolf, 8);
             Say(kEvent, {58, kWolf, 0});
             Watch(7);
             EXPECT_TRUE(HasLogged("Sequence queue congestion"));
         }},
    };
    for (const auto& [name, interrupt] : interruptions) {
        interrupt();
        EXPECT_TRUE(FramesUntil(fidgets) > 0 || FramesUntil(fidgets) > 0) << name;
    }
}

TEST_F(Reports, CinematicsPlayOnCharacters) {
    AvSelectSetTarget(kWolf);
    Views().AvBeginCinematic();
    Views().AvCharacterAnimate(kWolf, 1, true, 0);
    Views().AvCharacterFadeTo(kWolf, 1000, 0);
    Watch(0.5f);
    EXPECT_NEAR(wolf.Alpha(), 127, 1);
    Watch(3);
    EXPECT_EQ(wolf.motion.State(), kScriptedLoop);
    EXPECT_EQ(AvSelectGetTarget(), 0u);
    Views().AvEndCinematic();
    EXPECT_EQ(wolf.motion.State(), kIdle);
    EXPECT_EQ(AvSelectGetTarget(), kWolf);
}

TEST_F(Reports, ACorpseIsNeitherArmedNorChosenWhenACinematicEnds) {
    Equip(kWolf, kEquipMainHand, kArrow, kItemTypeAxe);
    Frame();
    EXPECT_NE(wolf.heldItems.MainItem(), 0u);
    AvSelectSetTarget(kWolf);
    Views().AvBeginCinematic();
    Say(kAgentStatusChange, {kWolf, kStatusDead});
    Watch(3);
    Views().AvEndCinematic();
    Watch(1);
    EXPECT_EQ(wolf.heldItems.MainItem(), 0u);
    EXPECT_EQ(AvSelectGetTarget(), 0u);
}

}  // namespace
