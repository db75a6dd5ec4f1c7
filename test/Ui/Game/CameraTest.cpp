#include <cmath>

#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCliContext.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrPostProcData.h"
#include "Ui/Game/Camera/GmCamMode.h"
#include "Ui/Game/Camera/GmCamState.h"
#include "sample/pack/Model.h"
#include "test/Ui/Game/InGame.h"

namespace {

class Camera : public InGame {
protected:
    static Vec3 Ahead() { return GmCamGetViewVector(); }
    static float Distance() { return Vec3Length(Ahead()); }
    static float Yaw() { return GmAngleOf(GmFlat(Ahead())) / kMathDegree; }
    static float Pitch() { return std::asin(Ahead().z / Distance()) / kMathDegree; }
    void Settle() { Live(6000); }

    static constexpr AgentId kFighter = 20;
    void WatchAFighter(bool hasOverview) {
        PrefAssignFlag(kPrefObserveOverview, hasOverview);
        Arrive(kField, true);
        world.AddPlayer(2, kFighter, home, InMap::kOwnSide, u"Bram");
        ShowView();
        Say(kAgentToWatch, {kFighter, 1});
    }
};

TEST(CameraCurve, IsSteeperFromFartherAway) {
    const std::pair<float, float> cases[] = {{2, 0},         {25, -22.5f}, {100, -1.845f}, {275, 11.896f},
                                             {400, 18.005f}, {750, 30},    {900, 30}};
    for (auto [distance, pitch] : cases)
        EXPECT_NEAR(GmCamPitchCurve().At(distance) / kMathDegree, pitch, 0.002f) << distance;
}

TEST(CameraEye, GoesTheShortWayRound) {
    GmCamPointSmoother eye;
    eye.JumpTo({-100, 10, 0});
    eye.FollowAround({}, {-100, -10, 0}, 0.05f);
    EXPECT_LT(eye.current.x, -99);
}

TEST_F(Camera, RestsBehindTheCharacter) {
    Enter(kTown);
    Settle();
    const auto [eye, lookAt, fov] = GmCamGetCurrentView();
    EXPECT_NEAR(lookAt.x, home.x, 0.1f);
    EXPECT_NEAR(lookAt.z, AvGetAgentPosition(kOwn).z - 0.92f * AvGetAgentHeight(kOwn), 0.1f);
    EXPECT_NEAR(eye.x, home.x - 380.41f, 0.1f);
    EXPECT_NEAR(eye.y, home.y, 0.1f);
    EXPECT_NEAR(eye.z, lookAt.z - 123.64f, 0.1f);
    EXPECT_FLOAT_EQ(fov, 1.3089969f);
}

TEST_F(Camera, TheWheelLeadsIntoFirstPersonAndOut) {
    Enter(kTown);
    Wheel(4);
    Settle();
    EXPECT_NEAR(Distance(), 2, 0.05f);
    EXPECT_NEAR(Pitch(), 0, 0.2f) << "straight ahead";

    Wheel(-2);
    Settle();
    EXPECT_NEAR(Distance(), 2, 0.05f) << "two steps don't leave first person";
    Wheel(-3);
    Settle();
    EXPECT_NEAR(Distance(), 95.75f, 0.1f);
}

TEST_F(Camera, TheRightButtonTurnsAndTheMiddleOneZooms) {
    Enter(kTown);
    Settle();
    Drag(kRight, {-0.25f, 0});
    Live(1000);
    EXPECT_NEAR(Yaw(), 30.15f, 0.1f);
    EXPECT_NEAR(Distance(), 400, 0.5f);
    EXPECT_NEAR(GmAngleOf(ChCliOwnGetFacing()) / kMathDegree, 30.15f, 0.1f);

    Drag(kMiddle, {0.3f, -0.2f});
    Live(1000);
    EXPECT_NEAR(Yaw(), 30.15f, 0.1f);
    EXPECT_NEAR(Distance(), 550, 0.5f);
}

TEST_F(Camera, ADragBeforeTheFirstFrameDoesNoHarm) {
    Enter(kTown);
    GmCamReset();
    GmCamFollowAgent(kOwn);
    GmCamRotate(kEvtRightHeld, {0.25f, 0});
    Live(1000);
    EXPECT_NEAR(Yaw(), 0, 0.1f);
}

TEST_F(Camera, GivesTheViewBackAfterDeath) {
    Enter(kField);
    Settle();
    FrameBroadcast(kAvControlledAgentDied);
    Live(10'000);
    EXPECT_GT(Distance(), 600);
    EXPECT_GT(std::abs(Yaw()), 5);
    FrameBroadcast(kAvControlledAgentRevived);
    Live(9000);
    EXPECT_NEAR(Distance(), 400, 0.5f);
    EXPECT_NEAR(Pitch(), 18, 0.1f);
    EXPECT_NEAR(Yaw(), 0, 0.1f);
}

TEST_F(Camera, LeavesTheCorpseWhenTheCharacterComesBackAlive) {
    Arrive(kField);
    for (bool isDead : {true, false, true}) {
        Say(kAgentRemoved, {kOwn});
        Live(100);
        Say(kAgentStatus, {kOwn, isDead ? kStatusDead : 0u});
        world.AddPlayer(InMap::kOwnPlayer, kOwn, home, InMap::kOwnSide, u"Ada");
        Say(kAgentAnnounced, {kOwn, 1});
        if (view)
            Live(100);
        else
            ShowView();
        EXPECT_EQ(GmCamGetModeRequest(kGmCamDead), isDead);
    }
}

TEST_F(Camera, StaysInItsDeathModeWhileAFriendIsWatched) {
    Enter(kField);
    world.AddPlayer(2, kFighter, home, InMap::kOwnSide, u"Bram");
    Say(kAgentStatusChange, {kOwn, kStatusDead});
    Live(3000);
    for (AgentId watched : {kOwn, kFighter}) {
        Say(kAgentToWatch, {watched, 0});
        Live(100);
        EXPECT_TRUE(GmCamGetModeRequest(kGmCamDead)) << watched;
    }
    Say(kAgentStatusChange, {kOwn, 0});
    Live(100);
    EXPECT_FALSE(GmCamGetModeRequest(kGmCamDead));
}

TEST_F(Camera, TheWorldIsStillDimToTheDeadAfterACinematic) {
    PostProcInitialize();
    Enter(kField);
    FrameBroadcast(kAvControlledAgentDied);
    Say(kCinematicWithoutScript, {0});
    Live(500);
    Say(kCinematicEnds);
    Live(500);
    PostProcUpdate(10);
    EXPECT_NEAR(PostProcGetLook().tint.y, 0.4f, 0.01f);
    PostProcShutdown();
}

TEST_F(Camera, AShakeEndsWithItsCinematic) {
    Enter(kTown);
    Settle();
    const auto shakes = [] { return GmCamGetCurrentView().eye != GmCamGetCurrentView().eye; };
    Say(kCinematicWithoutScript, {0});
    FrameBroadcast(kChCliShake, {4, 100});
    EXPECT_TRUE(shakes());
    Say(kCinematicEnds);
    Live(500);
    EXPECT_FALSE(shakes());
}

TEST_F(Camera, GivesThePlayersTiltBackAfterOtherModes) {
    WatchAFighter(true);
    Settle();
    MsCliVisit() = {};
    Enter(kField);
    Wheel(6);
    Settle();
    EXPECT_NEAR(Pitch(), 0, 0.2f) << "it follows the distance";

    Wheel(-6);
    Drag(kRight, {0, 0.05f});
    Settle();
    const float chosen = Pitch();
    FrameBroadcast(kAvControlledAgentDied);
    Settle();
    FrameBroadcast(kAvControlledAgentRevived);
    Live(9000);
    EXPECT_NEAR(Pitch(), chosen, 0.1f);
}

TEST_F(Camera, ThePlayersBodyStaysHiddenInFirstPerson) {
    const auto alpha = [] { return AvAgentLookup(kOwn)->Alpha(); };
    Enter(kField);
    Wheel(4);
    Settle();
    EXPECT_EQ(alpha(), 0);

    for (bool begins : {true, false}) {
        world.Tell(Message(kCinematicScript).U16(0));
        Say(kCinematicCharacter, {1, kOwn, u"\x0200"});
        if (begins) Say(kCinematicBegins);
        Live(500);
        Say(kCinematicCutShort);
        Live(500);
        EXPECT_EQ(alpha(), 0) << "after a cinematic " << begins;
    }

    Say(kBuffAdded, {kOwn, kGmSkillMounted, 1, 1, 30.0f});
    for (uint32_t leaving : {kAbilitiesForgotten, kAgentRemoved}) Say(leaving, {kOwn});
    Live(500);
    world.AddPlayer(InMap::kOwnPlayer, kOwn, home, InMap::kOwnSide, u"Ada");
    Say(kAgentAnnounced, {kOwn, 1});
    Live(500);
    EXPECT_EQ(alpha(), 0) << "as another agent";
}

TEST_F(Camera, StaysWhereTheKeysHaveTurnedIt) {
    Enter(kTown);
    Settle();
    KeyDown('W');
    Press('A', 1000);
    Live(600);
    KeyUp('W');
    const float yaw = Yaw();
    EXPECT_NEAR(yaw, 120 * (0.5f * 0.425f + 0.25f * 0.565f + 0.25f * 0.752f), 3);
    Settle();
    EXPECT_NEAR(Yaw(), yaw, 2);
}

TEST_F(Camera, GoesOnAfterALongFrame) {
    Enter(kTown);
    GmCamState state;
    state.lastRate = 8;
    state.Update(5, kGmCamUsualRate, {home.x, home.y, -100}, {1, 0});
    EXPECT_FLOAT_EQ(state.lastRate, 1.5f);
}

TEST_F(Camera, StaysAboveTheGroundAtEachEdgeOfTheMap) {
    Enter(kTown);
    const Vec4 map = MapGetRect();
    for (Vec2 place : {Vec2{map.x + 10, home.y}, {map.z - 10, home.y}, {home.x, map.y + 10}, {home.x, map.w - 10}}) {
        GmCamState state;
        state.target.pitch = -0.3f;
        state.isPitchChosen = true;
        for (int step = 0; step < 72; ++step) {
            state.Update(1, 10, {place.x, place.y, -70}, {1, 0});
            state.AddYaw(5 * kMathDegree, GmCamState::kAtOnce);
            ASSERT_LE(state.eye.current.z, -19.9f);
        }
    }
}

TEST_F(Camera, KeepsOutOfTheGround) {
    Enter(kTown);
    const float ground = MapQueryTerrainAltitude(home, 0);
    EXPECT_NEAR(GmCamClearTerrain({home.x + 7, home.y + 30, ground + 200}, 50).z, ground - 50, 0.01f);
    EXPECT_EQ(GmCamClearTerrain({home.x, home.y, ground - 51}, 50).z, ground - 51);

    // From 70 above the ground, the eye can sink by almost 30.
    const float pitch = GmCamPitchToSeeOverGround({home.x, home.y, ground - 70}, {1, 0}, -0.5f, 400);
    EXPECT_NEAR(400 * std::sin(pitch), -30, 0.5f);
}

TEST_F(Camera, ComesBackFromACinematic) {
    Enter(kTown);
    Settle();
    const auto command = [](uint32_t opcode, uint32_t ms) { return Bytes().U8(opcode).U8(0).U8(1).U32(ms); };
    for (const Bytes& piece : {Bytes().U8(1), command(33, 0).U8(1),          // the camera looks at the player
                               command(23, 0).U16(900).U16(0).U8(35).U8(0),  // from far above
                               command(23, 2000).U16(900).U16(90).U8(35).U8(0), Bytes()})
        world.Tell(Message(kCinematicScript).CountedBytes(piece));
    Say(kCinematicCharacter, {1, kOwn, u"\x0200"});
    Say(kCinematicBegins);
    Say(kCinematicTrackBegins, {1});
    Live(1000);
    EXPECT_NEAR(Distance(), 900, 100);
    world.Sent();
    Press('W');
    EXPECT_EQ(SentIds(), Numbers{});

    Say(kCinematicEnds);
    Settle();
    EXPECT_FALSE(GmCamGetModeRequest(kGmCamCinematic));
    EXPECT_NEAR(Distance(), 400, 1);
    EXPECT_TRUE(GmViewChildShown(kGmChat));
}

TEST_F(Camera, ACloseUpInACinematicDoesNotTurnTheCharacter) {
    Enter(kTown);
    Settle();
    GmCamRotate(kEvtRightHeld, {0.25f, 0});  // the character would turn to where the player looks
    Settle();
    for (const Bytes& piece : {Bytes().U8(1), Bytes().U8(33).U8(0).U8(1).U32(0).U8(1),        // look at the player
                               Bytes().U8(23).U8(0).U8(1).U32(0).U16(50).U16(0).U8(0).U8(0),  // from 50 away
                               Bytes()})
        world.Tell(Message(kCinematicScript).CountedBytes(piece));
    Say(kCinematicCharacter, {1, kOwn, u"\x0200"});
    Say(kCinematicBegins);
    Say(kCinematicTrackBegins, {1});
    world.Sent();
    Live(1000);
    EXPECT_EQ(SentIds(), Numbers{});
    Say(kCinematicEnds);
    Settle();
    EXPECT_EQ(SentIds(), Numbers{});
}

TEST_F(Camera, AFigureMayHaveAnyBounds) {
    constexpr uint32_t kGiant = 50, kFile = 9001;
    Enter(kTown);
    const std::string model = ModelCompile("bounds -5 3e38 0\nsequence 1 1");
    FileSave(FileIdToName(kFile), model.data(), uint32_t(model.size()));
    Say(kNpcDescribed, {kGiant, kFile, 0, 0xFF000000, 0, 0, 1, 5, u"\x0200"});  // 2.55 times as large as in the file
    Say(kAgentTransformed, {kOwn, kGiant});
    Live(100);
    EXPECT_LT(GmCamGetCurrentView().eye.z, -1e6f);
    world.Tell(Spawn{kGiant, home, kOwnerNpc + kGiant, AgKind::kCharacter, InMap::kOwnSide}.ToMessage());
    Live(100);
    EXPECT_TRUE(AvAgentIsValid(kGiant));
}

TEST_F(Camera, ACinematicAlsoEndsForPlayersWithoutACharacter) {
    const auto watch = [&] {
        Say(kCinematicWithoutScript, {0});
        Live(100);
        EXPECT_FALSE(GmViewChildShown(kGmChat));
        Say(kCinematicEnds);
        Live(100);
        EXPECT_TRUE(GmViewChildShown(kGmChat));
    };
    for (bool hasOverview : {false, true}) {
        WatchAFighter(hasOverview);
        watch();
    }
    MsCliVisit() = {};
    Enter(kField);
    for (uint32_t leaving : {kAbilitiesForgotten, kAgentRemoved}) Say(leaving, {kOwn});
    Live(100);
    watch();
}

TEST_F(Camera, AnObserverCanFollowAMarker) {
    for (bool hasOverview : {false, true}) {
        PrefAssignFlag(kPrefObserveOverview, hasOverview);
        Arrive(kField, true);
        Say(kObservingBegins, {});
        ShowView();
        Live(200);
        Say(kMapMarker, {7, home.x, home.y, 0});
        FrameBroadcast(kAvMapMarkerFollowed, {7, {home.x, home.y}});
        Settle();
        EXPECT_NEAR(GmCamGetCurrentView().lookAt.x, home.x, 1);
        EXPECT_NEAR(GmCamGetCurrentView().lookAt.z, MapQueryTerrainAltitude(home, 0) - 100, 1);
        EXPECT_EQ(GmViewGet(kGmSkillBar), 0u);
    }
}

TEST_F(Camera, KeepsUpWithTheCharacterThatAnObserverFollows) {
    for (bool hasOverview : {false, true}) {
        WatchAFighter(hasOverview);
        Live(2000);
        Say(kAgentMoves, {kFighter, home.x + 600, home.y, 0, 0});
        Live(8000);
        EXPECT_NEAR(AvGetAgentPosition(kFighter).x, home.x + 600, 1);
        EXPECT_NEAR(GmCamGetCurrentView().lookAt.x, home.x + 600, 170) << hasOverview;
    }
}

TEST_F(Camera, TheOverviewIsEquallySteepWhateverWasBefore) {
    WatchAFighter(false);
    Settle();
    GmCamSetModeRequest(kGmCamOverview, true);
    Live(12'000);
    EXPECT_NEAR(Distance(), 500, 1);
    EXPECT_NEAR(Pitch(), 22.5f, 0.2f);
}

TEST_F(Camera, ShakesOnlyNearTheCause) {
    Enter(kField);
    Settle();
    const auto jitter = [&](float distance) {
        FrameBroadcast(kChCliShakeNearPlace, {{4, 0.1f}, {home.x + distance, home.y}});
        return GmCamGetCurrentView().eye != GmCamGetCurrentView().eye;
    };
    EXPECT_FALSE(jitter(1300));
    EXPECT_TRUE(jitter(1200));
    Live(200);
    EXPECT_FALSE(jitter(1300));
}

TEST_F(Camera, FliesOnlyForDevelopers) {
    Enter(kTown);
    Press('F', 40, kEvtCtrl | kEvtShift);
    EXPECT_FALSE(GmCamGetModeRequest(kGmCamFree));
    Say(kPermissions, {4});
    Press('F', 40, kEvtCtrl | kEvtShift);
    Live(1000);
    world.Sent();
    const float x = GmCamGetCurrentView().lookAt.x;
    Press('W', 1000);
    EXPECT_GT(GmCamGetCurrentView().lookAt.x, x + 500);
    EXPECT_EQ(SentIds(), Numbers{});
    Say(kPermissions, {0});
    EXPECT_FALSE(GmCamGetModeRequest(kGmCamFree));
}

}  // namespace
