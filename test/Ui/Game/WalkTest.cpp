#include "Ui/Game/Camera/GmWalk.h"
#include "test/Ui/Game/InGame.h"

namespace {

class Walk : public InGame {
protected:
    static constexpr Vec2 kGround = {0.62f, 0.45f};
    Walk() { Enter(kTown); }
    static Vec2 Velocity() { return AgGetAgentVelocity(kOwn); }
    uint32_t LastCode() {
        uint32_t code = 0;
        for (const ClientMessage& message : Sent())
            if (message.id == kMoveByKeys) code = message.Number(3);
        return code;
    }
};

TEST_F(Walk, KeysGiveTheirDirection) {
    const struct {
        std::string_view keys;
        uint32_t code;
        Vec2 direction;
    } cases[] = {{"W", 1, {1, 0}},
                 {"WQ", 2, {0.894f, 0.447f}},
                 {"WE", 3, {0.894f, -0.447f}},
                 {"S", 4, {-1, 0}},
                 {"SQ", 5, {-0.707f, 0.707f}},
                 {"SE", 6, {-0.707f, -0.707f}},
                 {"Q", 7, {0, 1}},
                 {"E", 8, {0, -1}}};
    for (const auto& [keys, code, direction] : cases) {
        SCOPED_TRACE(keys);
        for (char key : keys) KeyDown(key);
        Live(200);
        for (char key : keys) KeyUp(key);
        Live(1500);
        const std::vector<ClientMessage> sent = Sent();
        ASSERT_EQ(sent.size(), 2u);
        EXPECT_EQ(sent[0].id, kMoveByKeys);
        EXPECT_NEAR(sent[0].Point(2)[0], 768 * direction.x, 8);
        EXPECT_NEAR(sent[0].Point(2)[1], 768 * direction.y, 8);
        EXPECT_EQ(sent[0].Number(3), code);
        EXPECT_EQ(sent[1].id, kStopHere);
    }
}

TEST_F(Walk, AStraightRunIsReportedAgainOnlyBeforeItsEnd) {
    KeyDown('W');
    Live(1600);
    EXPECT_EQ(SentIds(), Numbers{kMoveByKeys});
    Live(400);
    EXPECT_EQ(SentIds(), Numbers{kMoveByKeys});
}

TEST_F(Walk, TheLaterOfTwoKeysCounts) {
    KeyDown('W');
    KeyDown('S');
    Live(100);
    EXPECT_EQ(LastCode(), 4u);
    KeyUp('S');
    Live(100);
    EXPECT_EQ(LastCode(), 1u);
}

TEST_F(Walk, ADoubleTapRunsOnUntilCancelled) {
    for (bool takesTaps : {false, true}) {
        PrefSetFlag(kPrefWalkDoubleTap, takesTaps);
        Press('W');
        Press('W');
        Live(400);
        EXPECT_EQ(Velocity() != Vec2{}, takesTaps);
    }
    Press(kKeyEscape);
    Live(400);
    EXPECT_EQ(Velocity(), Vec2{});
}

TEST_F(Walk, AHeldButtonFollowsThePointer) {
    PointAt(kGround);
    Hold(kLeft);
    Live(700);
    EXPECT_EQ(SentIds(), Numbers{kMoveToPoint});
    Live(100);
    EXPECT_EQ(SentIds(), Numbers{kMoveByKeys});
    Live(520);
    EXPECT_EQ(SentIds(), (Numbers{kMoveByKeys, kMoveByKeys}));
    Release(kLeft);
    EXPECT_EQ(SentIds(), Numbers{kStopHere});
}

TEST_F(Walk, AHeldKeyGoesOnAfterTheMouse) {
    KeyDown('W');
    PointAt(kGround);
    Hold(kLeft);
    Live(1000);
    Release(kLeft);
    Live(100);
    EXPECT_NE(Velocity(), Vec2{});
}

TEST_F(Walk, BothButtonsWalkAhead) {
    PointAt(kGround);
    Hold(kRight);
    Hold(kLeft);
    Live(200);
    EXPECT_EQ(SentIds(), Numbers{kMoveByKeys});
    Release(kLeft);
    Live(100);
    EXPECT_EQ(SentIds(), Numbers{kStopHere});
}

TEST_F(Walk, ThePlaceIsSentAgainOnceTheCharacterStands) {
    const AgLocation place = {home.x + 500, home.y};
    GmWalkToLocation(place);
    Live(100);
    GmWalkToLocation(place);
    EXPECT_EQ(SentIds(), Numbers{kMoveToPoint});
    AgAgentStopMove(kOwn, 0);
    Live(100);
    GmWalkToLocation(place);
    EXPECT_EQ(SentIds(), Numbers{kMoveToPoint});
}

TEST_F(Walk, TheCharacterLooksAheadAgainAfterABlowAtSomebodyBehind) {
    constexpr AgentId kFoe = 20;
    world.AddNpc(kFoe, home + Vec2{-100, 0}, InMap::kFoes);
    for (uint32_t ms : {400, 2000}) {
        Press('W', 600);
        Say(kAttackTiming, {kOwn, 1.75f, 1.f});
        Say(kEventOfTwo, {4, kOwn, kFoe, 0});
        Live(ms);
        KeyDown('W');
        Live(300);
        const Vec2 velocity = Velocity();
        EXPECT_GT(Vec2Dot(AgGetAgentFacing(kOwn), MathVec2Normalize(velocity)), 0.99f) << ms;
        KeyUp('W');
        Live(200);
    }
}

// Walking has ended the turn, both in the client and on the server, so the client has to begin it again.
TEST_F(Walk, AHeldTurningKeyTurnsAgainWhenTheWalkEnds) {
    for (std::string_view keys : {"WA", "AW", "AW"}) {
        SCOPED_TRACE(keys);
        KeyDown(keys[0]);
        Live(600);
        KeyDown(keys[1]);
        Live(40);
        EXPECT_GT(Vec2Dot(AgGetAgentFacing(kOwn), MathVec2Normalize(Velocity())), 0.98f);
        Live(1200);
        Sent();
        KeyUp('W');
        Live(100);
        const std::vector<ClientMessage> sent = Sent();
        ASSERT_EQ(sent.size(), 2u);
        EXPECT_EQ(sent[0].id, kStopHere);
        EXPECT_EQ(sent[1].id, kTurn);
        const Vec2 before = AgGetAgentFacing(kOwn);
        Live(500);
        EXPECT_NEAR(Vec2Dot(AgGetAgentFacing(kOwn), before), 0.5f, 0.1f);
        KeyUp('A');
        Live(100);
        EXPECT_EQ(SentIds(), Numbers{kTurn});
    }
}

TEST_F(Walk, ATurningKeyNeitherStopsARouteNorStaysPressed) {
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"by the server",
         [&] {
             Say(kAgentMoves, {kOwn, home.x + 400, home.y, 0, 0});
         }},
        {"to a place",
         [&] {
             GmWalkToLocation({home.x, home.y});
         }},
        {"to a click", [&] { Click(kGround); }},
    };
    for (const auto& [name, setOut] : ways) {
        SCOPED_TRACE(name);
        KeyDown('A');
        Live(100);
        setOut();
        Live(200);
        EXPECT_NE(Velocity(), Vec2{});
        KeyUp('A');
        Live(100);
        EXPECT_NE(Velocity(), Vec2{});
        Live(4000);
        const Vec2 before = AgGetAgentFacing(kOwn);
        Press('A', 500);
        EXPECT_NEAR(Vec2Dot(AgGetAgentFacing(kOwn), before), 0.5f, 0.1f);
    }
}

TEST_F(Walk, AboutFaceTakesTheCameraAlong) {
    Live(500);
    Press('X');
    Live(3000);
    EXPECT_LT(GmCamGetViewVector().x, -300);
    EXPECT_FALSE(GmCamGetModeRequest(kGmCamWalkingByKeys));
}

}  // namespace
