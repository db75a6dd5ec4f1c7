#include <gtest/gtest.h>

#include <cmath>

#include "Client/Agent/AgGround.h"
#include "Client/Char/ChCliRequests.h"
#include "test/Client/InMap.h"

namespace {

using namespace GameMessages;

class Moving : public ::testing::Test, public InMap, public AgGround {
protected:
    Moving() { AgSetGround(this); }
    ~Moving() override { AgSetGround(nullptr); }

    Way Given(Way room) const { return {room.data(), std::ranges::copy(way, room.data()).out}; }
    Way FindPath(const AgLocation&, const AgLocation&, float, Way room) override { return Given(room); }
    Way TraceSliding(const AgLocation&, Vec2, Way room) override { return Given(room); }

    static float Speed() { return std::hypot(AgGetAgentVelocity(kOwn).x, AgGetAgentVelocity(kOwn).y); }

    std::vector<AgLocation> way;
};

TEST_F(Moving, TheClientWalksAheadRoundCornersAndIsNeverPulledBack) {
    way = {{0.5f, 0}, {300, 0}, {300, 300}};
    ChCliMoveToPoint({300, 300});
    EXPECT_EQ(Sent(), Hex(Message(kMoveToPoint).Float(300).Float(300).U32(0)));
    for (int step = 1; step <= 60; ++step) {
        if (step == 6) Say(kAgentMoves, {kOwn, 300.f, 0.f});
        if (step == 26) Say(kAgentMoves, {kOwn, 300.f, 300.f});
        Live(50);
        EXPECT_NEAR(AgGetAgentPlace(kOwn).x + AgGetAgentPlace(kOwn).y, std::min(15 * step, 600), 0.01) << step;
    }
    ChCliMoveToPoint({9000, 0});
    EXPECT_EQ(Sent(), "");
}

TEST_F(Moving, InACornerTheCharacterStandsAlthoughTheServerStillMovesIt) {
    const auto run = [] { ChCliMoveDirection({1, 0}, 1, 300, 0, true); };
    way = {{300, 0}};
    run();
    Live(400);
    Say(kAgentMoves, {kOwn, 300.f, 0.f});
    Live(600);
    const auto wayThere = std::exchange(way, {});
    run();
    way = wayThere;
    Say(kAgentMoves, {kOwn, 300.f, 0.f});
    Live(50);
    EXPECT_EQ(AgGetAgentPlace(kOwn), (Vec2{300, 0}));
}

TEST_F(Moving, WithoutAWayToAClickTheClientFollowsTheServerToTheWall) {
    ChCliMoveToPoint({900, 0});
    Live(100);
    Say(kAgentMoves, {kOwn, 240.f, 0.f});
    for (int step = 1; step <= 20; ++step) {
        Live(50);
        EXPECT_NEAR(AgGetAgentPlace(kOwn).x, std::min(15 * step, 240), 15) << step;
    }
    EXPECT_EQ(AgGetAgentPlace(kOwn), (Vec2{240, 0}));
}

TEST_F(Moving, KeysMoveTheCharacterMoreSlowlyBackwardsSidewaysAndAlongWalls) {
    const struct {
        int32_t forward, lateral;
        uint32_t code;
        float factor;
    } kCases[] = {{1, 0, 1, 1}, {1, -1, 2, 1}, {1, 1, 3, 1}, {-1, -1, 5, 0.66f}, {0, -1, 7, 0.75f}, {0, 1, 8, 0.75f}};
    way = {{60, 80}};
    for (auto [forward, lateral, code, factor] : kCases) {
        ChCliMoveDirection({1, 0}, forward, 100, lateral, true);
        EXPECT_NEAR(Speed(), 300 * factor * 0.61f, 0.01) << code;
        EXPECT_EQ(Sent(), Hex(Message(kMoveByKeys).Zeros(12).Float(100).Float(0).U32(code)));
    }
}

TEST_F(Moving, TheCharactersPlaceIsReportedOnceForEachMove) {
    way = {{300, 0}};
    for (int round = 0; round < 2; ++round) {
        ChCliMoveDirection({1, 0}, 1, 300, 0, false);
        ChCliSendOwnLocation();
        ChCliSendOwnLocation();
        EXPECT_EQ(Sent(), Hex(Message(kStopHere).Zeros(12)));
        EXPECT_EQ(Speed(), 0);
    }
}

TEST_F(Moving, TheCharacterTurnsToTheWantedFacingByItself) {
    ChCliSetAutoFace(true);
    ChCliOwnCharSetFacing({0.8660254f, 0.5f});
    Live(249);
    EXPECT_EQ(Sent(), "");
    Live(1);
    EXPECT_EQ(Sent(), Hex(Message(kTurn).U32(0x3F060A92).U32(0x3F000000)));
    Live(500);
    EXPECT_NEAR(AgGetAgentFacing(kOwn).y, 0.5f, 1e-6);
}

TEST_F(Moving, ATickOfWeeksIsIgnored) {
    ChCliSetAutoFace(true);
    ChCliOwnCharSetFacing({0, 1});
    ChCliTurn(1);
    const uint32_t now = AgGetServerTime();
    Say(kTick, {0x7FFFFFFF});
    EXPECT_EQ(AgGetServerTime(), now);
}

TEST_F(Moving, TheDeadNeitherWalkNorAnswerAndTurnWhenTheyRise) {
    way = {{300, 0}};
    ChCliSetAutoFace(true);
    ChCliMoveToPoint({300, 0});
    ChCliOwnCharSetFacing({0, 1});
    Say(kAgentStatusChange, {kOwn, kStatusDead});
    Sent();
    ChCliMoveToPoint({300, 0});
    ChCliAnswerCharacter(1);
    Live(1000);
    EXPECT_EQ(AgGetAgentPlace(kOwn), (Vec2{0, 0}));
    EXPECT_EQ(Sent(), "");
    Say(kAgentStatusChange, {kOwn, 0});
    Live(250);
    EXPECT_EQ(Sent(), Hex(Message(kTurn).Float(1.5707964f).Float(1)));
}

TEST_F(Moving, BeingKnockedDownEndsATurnByKey) {
    ChCliTurn(-0.5f);
    EXPECT_EQ(Sent(), Hex(Message(kTurn).Float(-INFINITY).Float(0.5f)));
    Live(500);
    Say(kEvent, {8, kOwn, 1});
    Live(1000);
    EXPECT_NEAR(AgGetAgentFacing(kOwn).y, -0.5f, 1e-4);
    EXPECT_EQ(Sent(), "");
}

TEST_F(Moving, RequestsHaveTheBytesThatTheServerReads) {
    Say(kItemBasics, {7, 100, 11});
    Say(kItemDetails, {7, 0, 5});
    const uint32_t items[] = {7}, all[] = {5}, some[] = {2}, wanted[] = {8, 9};
    ChCliSendTransaction(1, {100, items, all}, {0, wanted});
    EXPECT_EQ(Sent(), ToHex(FromHex("4e00 01 64000000 0100 07000000 00000000 0200 08000000 09000000")));
    ChCliSendTransaction(1, {100, items, some}, {0, wanted});
    EXPECT_EQ(Sent(),
              ToHex(FromHex("5100 01 64000000 0100 07000000 0100 02 00000000 0200 08000000 09000000 0200 0101")));
    const ChCliCompassPoint points[] = {{-1, 2}, {0x1234, -32768}};
    ChCliDrawOnCompass(3, points);
    ChCliBuyHallServices(1, 2, items);
    ChCliHeroActivate(1);  // ignored: heroes only join or leave in a town
    EXPECT_EQ(Sent(), ToHex(FromHex("2f00 03000000 0200 ffff0200 34120080  3800 02000000 01 0100 07000000")));
}

}  // namespace
