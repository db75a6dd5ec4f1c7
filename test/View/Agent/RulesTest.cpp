// The arithmetic of the views.
#include <gtest/gtest.h>

#include "View/Char/AvChar.h"
#include "View/Marks/AvProj.h"
#include "View/Stage/AvSelect.h"

namespace {

using enum CharState;

TEST(Timers, FireByTimeAndThenInTheOrderTheyCame) {
    AvTriggerReset();
    AvTriggerAdvance(600.4f);
    std::string fired;
    AvTimers timers;
    timers.Add(0.5f, [&] { fired += 'z'; });
    for (char name : {'1', '2', '3', '4'}) timers.Add(0, [&, name] { fired += name; });
    AvTriggerAdvance(0);
    EXPECT_EQ(fired, "1234");
    timers.Add(0.2f, [&] { timers.CancelAll(); });
    AvTriggerAdvance(1);
    EXPECT_EQ(fired, "1234");
}

TEST(Sequences, HaveTheIdsThatFilesGiveThem) {
    EXPECT_EQ(NameKeyWithPrefix('u', 0x33E46F23), 0x8985FC38);
    EXPECT_EQ(NameKeyWithPrefix('s', 0x33E46F23), 0x8985FC36);
    EXPECT_EQ(NameKeyWithPrefix('u', 0x3712868A), 0xD2AA1679);
    const std::vector<ModelSequenceAlias> aliases = AvSeqListFallbacks();
    EXPECT_EQ(aliases.size(), 296u);
    EXPECT_EQ(std::ranges::min(aliases, {}, &ModelSequenceAlias::id).id, 0x30298EC3u);
    EXPECT_EQ(std::ranges::max(aliases, {}, &ModelSequenceAlias::id).id, 0xD5709799);
}

TEST(Sequences, AreBorrowedFromOtherStancesAndFamilies) {
    constexpr uint32_t kAttackFamily = 0x337C96C1, kFollowUpFamily = 0x34D2901F;
    const uint32_t attack = NameKeyWithPrefix('u', kAttackFamily), followUp = NameKeyWithPrefix('b', kFollowUpFamily);
    std::vector<uint32_t> ids = {attack, followUp, 0x8985FC38};
    for (uint32_t id = 1; id < 255; ++id) ids.push_back(id);  // these put the idle sequence at index 255
    std::ranges::sort(ids);
    CharAnimSet set(ids, {}, false);
    EXPECT_EQ(set.Find(CharStance::kSpear, kIdle)->index, 255);
    EXPECT_EQ(set.Find(CharStance::kBow, kFollowUp)->id, followUp);
    EXPECT_EQ(set.Find(CharStance::kStaff, kFollowUp)->id, attack);
    EXPECT_FALSE(set.Find(CharStance::kBow, kLieDown));
}

TEST(Movement, IsShownBySpeedAndDirection) {
    const struct {
        Vec2 velocity;
        CharGaitFacts gait;
        CharState state;
    } cases[] = {
        {{100, 0}, {}, kWalk},
        {{-100, 0}, {}, kWalkBack},
        {{0, -200}, {}, kRunRight},
        {{200, 200}, {}, kRunAheadLeft},
        {{-200, 200}, {}, kWalkBackLeft},
        {{320, 0}, {.isPlayer = true}, kSprint},
        {{320, 0}, {}, kRun},
        {{320, 0}, {.isEngaged = true}, kCharge},
        {{320, 0}, {.limps = true, .isPlayer = true}, kLimp},
    };
    for (const auto& [velocity, gait, state] : cases) EXPECT_EQ(CharMovementState(velocity, {1, 0}, gait), state);
}

TEST(Meters, StayInBoundsAndKeepWhatIsMissing) {
    EXPECT_EQ(MeterAdd(0.3f, -0.5f), 0);
    EXPECT_EQ(MeterAdd(-0.1f, -0.2f), -0.1f);
    EXPECT_EQ(MeterAdd(0.9f, 0.3f), 1);
    CharMeter growing = {.shown = 0.5f, .maximum = 400}, shrinking = {.shown = 0.5f, .maximum = 480};
    growing.SetMaximum(480, false);
    shrinking.SetMaximum(400, false);
    EXPECT_NEAR(growing.Value(), 0.5833f, 1e-4f);
    EXPECT_NEAR(shrinking.Value(), 0.4f, 1e-4f);
}

TEST(Projectiles, ClearTheGround) {
    const Vec3 start = {0, 0, -60}, target = {600, 0, -24};
    Vec3 ground[] = {{0, 0, 0}, {300, 0, 0}, {600, 0, 0}};
    const AvArc flat = *AvProjSolveArc(start, target, 0.6f, ground);
    EXPECT_EQ(flat.gravity, 720);
    EXPECT_NEAR(flat.velocity.z, -372, 0.01f);
    ground[1].z = -180;
    const AvArc high = *AvProjSolveArc(start, target, 0.6f, ground);
    EXPECT_NEAR(high.gravity, 1533.33f, 0.01f);
    EXPECT_NEAR(high.velocity.z, -860, 0.01f);
    EXPECT_FALSE(AvProjSolveArc(start, target, 8, ground));
}

TEST(AutomaticTargets, ScoreByBeingCloseOrAhead) {
    const std::pair<Vec2, float> cases[] = {{{0, 100}, 0.4449f},           {{300, 0}, 0.8133f}, {{600, 0}, 0.7933f},
                                            {{563.82f, 205.21f}, 0.5395f}, {{-50, 0}, 0.7372f}, {{0, 0}, 1}};
    for (const auto& [offset, score] : cases) EXPECT_NEAR(AvSelectScoreInView(offset, {1, 0}), score, 1e-4f);
}

}  // namespace
