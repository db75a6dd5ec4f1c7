#include <gtest/gtest.h>

#include <cmath>
#include <deque>
#include <random>

#include "Client/Agent/AgGround.h"
#include "Client/Agent/AgWorld.h"
#include "test/Client/GameWorld.h"
#include "test/Client/ServerMessage.h"

namespace {

using namespace GameMessages;
using Code = AgNotifyCode;
using Told = std::vector<std::pair<AgentId, Code>>;
Told s_told;

float Distance(Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); }

class Agents : public ::testing::Test {
protected:
    Agents() {
        s_told.clear();
        auto create = [](AgentId, uint32_t value, uint32_t) {
            AgKindHandler note = [](const AgNotifyRecord& record) { s_told.emplace_back(record.agent, record.code); };
            return AgOwner{value == kRefused ? nullptr : note};
        };
        AgRegisterAgentKind(AgKind::kPlainGadget, create);
        AgRegisterAgentKind(AgKind::kCharacter, create);
        AgSetWorldBounds({-6144, -4608, 5376, 7680});
        Say(kServerTime, {100'000});
    }
    ~Agents() override { AgSetGround(nullptr); }

    void Say(uint32_t id, const std::vector<MessageValue>& values = {}) {
        ASSERT_TRUE(world.Tell(Message(id, values)));
    }
    void Add(const Spawn& spawn) {
        world.Tell(spawn.ToMessage());
        s_told.clear();
    }
    void Live(uint32_t ms) {  // advances the server's clock and the client's together
        for (; ms; ms -= 50) {
            Say(kTick, {50});
            AgWorldAdvance(50);
        }
    }
    static const AgAgent& OnServer(AgentId id) { return AgGetWorld().server[id]; }
    static uint32_t ClientTime() { return AgGetWorld().client.timer.Now(); }

    static constexpr uint32_t kRefused = 99;
    GameWorld world;
};

TEST_F(Agents, AreCreatedFromTheServersBytes) {
    world.Tell(
        FromHex("2100 0C000000 01000020 01 05 00007A44 00009644 0000 0000803F 00000000 01 00009043 0000803F"
                "0000A041 31656F66 00002041 0000000000000000 A0860100" +
                std::string(72, '0')));
    EXPECT_EQ(s_told, (Told{{12, Code::kCreated}}));
    EXPECT_EQ(AgGetAgentPlace(12), (Vec2{1000, 1200}));
    EXPECT_EQ(AgGetAgentAllegiance(12), 0x666F6531u);
    EXPECT_EQ(OnServer(12).PositionChecksum(), 0x00EC0000u);
}

TEST_F(Agents, TheClientViewFollowsAMove) {
    Add({1, {1000, 1000}});
    Say(kTick, {0});
    Say(kAgentMoves, {1, 1600.f, 1000.f});
    for (int frame = 1; frame <= 60; ++frame) {
        AgWorldAdvance(50);
        if (frame % 5 == 0) Say(kTick, {250});
        EXPECT_NEAR(AgGetAgentPlace(1).x, std::min(1000 + 15 * frame, 1600), 0.01) << frame;
    }
    EXPECT_EQ(s_told, (Told{{1, Code::kArrived}}));
}

TEST_F(Agents, AnAgentAheadOfTheServerDoesNotTurnRoundForTheLastStep) {
    for (uint32_t lead : {0, 20, 40, 60, 80}) {
        Add({.id = 1, .at = {1000, 1000}, .side = 1, .flags = kAgSolid});
        Add({.id = 2, .at = {1400, 1000}, .side = 1, .flags = kAgSolid});
        AgWorldAdvance(lead);
        Say(kAgentMovesToAgent, {1, 1400.f, 1000.f, 0, 0, 2});
        for (int frame = 0; frame < 150; ++frame) {
            AgWorldAdvance(20);
            if (frame % 5 == 4) Say(kTick, {100});
        }
        EXPECT_GT(AgGetAgentFacing(1).x, 0.99f) << lead;
        AgRemoveAllAgents(true);
    }
}

TEST_F(Agents, TheWorldSlowsDownWithoutTicksAndReportsIt) {
    for (int ms = 50; ms <= 4000; ms += 50) {
        AgWorldAdvance(50);
        EXPECT_EQ(world.Sent(), ms == 1250 ? "0b00" : "") << ms;
        if (ms >= 3250) {
            EXPECT_EQ(ClientTime(), 102'250u);
        }
    }
    Say(kTick, {2550});  // the server is 300 ms ahead: the client hurries
    for (int frame = 0; frame < 10; ++frame) AgWorldAdvance(50);
    EXPECT_EQ(world.Sent(), "0c00");
    EXPECT_EQ(ClientTime(), 102'250u + 515);
    Say(kTick, {1715});  // the server is 1,500 ms ahead: the client jumps to its time
    EXPECT_EQ(ClientTime(), AgGetServerTime());
}

TEST_F(Agents, ShortFramesAddUp) {
    for (int frame = 0; frame < 1000; ++frame) AgWorldAdvanceSeconds(0.0004f);
    EXPECT_EQ(ClientTime(), 100'400u);
}

TEST_F(Agents, MovesAndTurnsEndAtTheirExactTimes) {
    Add({.id = 1, .at = {100, 100}, .speed = 288});
    Say(kAgentMoveStyle, {1, 0.66f, 4});
    Say(kAgentMoves, {1, 400.f, 500.f});
    EXPECT_EQ(OnServer(1).State().arrivalTime, 102'630u);
    EXPECT_LT(Distance(OnServer(1).PositionAt(101'000).Place(), {214.048f, 252.064f}), 0.001);
    EXPECT_LT(Distance(OnServer(1).State().facing, {-0.6f, -0.8f}), 0.001);

    Add({2});
    Say(kAgentFaces, {2, std::cos(3.f), std::sin(3.f), 1});
    Say(kAgentTurns, {2, -3.f, 2.0943952f});
    EXPECT_EQ(OnServer(2).State().turnEndTime, 100'135u);
    Live(50);
    EXPECT_NEAR(AgGetAgentFacing(2).y, std::sin(3.1047f), 0.001);  // the agent turns the shorter way
    Say(kAgentTurns, {2, std::atan2(0.f, -1.f), 10.f});            // turns due west, from the direction reached so far
    EXPECT_NEAR(AgGetAgentFacing(2).y, std::sin(3.1047f), 0.001);
    Live(50);
    EXPECT_EQ(s_told, (Told{{2, Code::kTurnCompleted}}));
}

TEST_F(Agents, AnAgentThatAppearsDuringATurnKeepsItsFacing) {
    constexpr uint32_t kTurnEnd = 100'200;
    world.Tell(Message(kAgentSpawned, {1, 0, uint32_t(AgKind::kPlainGadget), 0, 10.f, 10.f, 0, 0.f, -1.f, 1, 300.f, 1.f,
                                       20.f, 0, 10.f, 0, kTurnEnd, 100'000}));
    Live(300);
    EXPECT_LT(Distance(AgGetAgentFacing(1), {0, -1}), 0.001);
}

TEST(AgentCells, CoverARectangle) {
    EXPECT_EQ(AgMapRectOver({-7168, -5632, 6400, 8704}), (AgMapCellRect{-4, -3, 4, 5}));
    EXPECT_EQ(AgMapRectAround({100, 100}, 48), (AgMapCellRect{0, 0, 1, 1}));
    EXPECT_EQ(AgMapRectAround({48, 48}, 48), (AgMapCellRect{-1, -1, 1, 1}));
}

TEST_F(Agents, AnAgentThatTouchesAnotherStepsAside) {
    const std::pair<Vec2, float> kCases[] = {{{90, 10}, -96}, {{90, 0}, 106}, {{90, -20}, 86}};
    for (auto [other, aside] : kCases) {
        Add({.id = 1, .side = 1, .flags = kAgSolid, .speed = 200});
        Add({.id = 2, .at = other, .side = 2, .flags = kAgSolid});
        Say(kAgentMoves, {1, 1000.f, 0.f});
        EXPECT_LT(Distance(OnServer(1).State().destination.Place(), {0, aside}), 1) << aside;
        Live(9000);
        EXPECT_EQ(AgGetAgentPlace(1), (Vec2{1000, 0}));
        AgRemoveAllAgents(true);
    }
}

// The first leg of the detour takes 480 ms instead of 480.6. So the agent turns slightly before the corner, and has to
// continue from there.
TEST_F(Agents, AfterADetourItContinuesFromTheServersPosition) {
    Add({.id = 1, .side = 1, .flags = kAgSolid, .speed = 200});
    Add({.id = 2, .at = {90, 10}, .side = 2, .flags = kAgSolid});
    Say(kAgentMoves, {1, 1000.f, 0.f});
    Say(kTick, {500});
    EXPECT_EQ(OnServer(1).State().location, (AgLocation{0, -96, 0}));
    EXPECT_EQ(OnServer(1).State().arrivalTime, 105'502u);
}

TEST_F(Agents, ContactIsForeseenAndEndsAMoveToThatAgent) {
    Add({.id = 1, .side = 1, .flags = kAgSolid, .speed = 200});
    Add({.id = 2, .at = {500, 30}, .side = 2, .flags = kAgSolid});
    Say(kAgentMovesToAgent, {1, 1000.f, 0.f, 0, 0, 2});
    EXPECT_EQ(OnServer(1).Due(), (100'000u + 2045) | 63);
    Live(3000);
    EXPECT_NEAR(OnServer(1).Position().x, 409, 13);
    EXPECT_FALSE(OnServer(1).IsMoving());
}

TEST_F(Agents, AWalkerAvoidsAnAgentThatAppearsInItsWay) {
    Add({.id = 1, .at = {1900, 0}, .flags = kAgSolid, .speed = 200});
    Say(kAgentMoves, {1, 3000.f, 0.f});
    Live(1500);  // until the agent is in the next cell
    Add({.id = 2, .at = {2600, 0}, .flags = kAgSolid});
    for (int step = 0; step < 120; ++step) {
        Live(50);
        EXPECT_GT(Distance(AgGetAgentPlace(1), {2600, 0}), 80);
    }
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{3000, 0}));
}

TEST_F(Agents, AgentsWalkRoundTreesUnlessTheGoalIsAtOne) {
    struct OneTree : AgGround {
        AgObstacleHit Sweep(const AgLocation& from, Vec2 velocity, float radius, Vec4) override {
            float enters, leaves;
            if (!MathIntersectLineCircle2dRoots({{500, 5}, 40 + radius}, from.Place(), velocity, enters, leaves) ||
                enters + leaves < 0)
                return {};
            return {std::max(enters, 0.0f), {{500, 5}, 40}};
        }
    } ground;
    AgSetGround(&ground);
    Add({.id = 1, .flags = kAgSolid, .speed = 100});
    Say(kAgentMoves, {1, 1000.f, 0.f});
    for (int step = 0; step < 260; ++step) {
        Live(50);
        EXPECT_GT(Distance(AgGetAgentPlace(1), {500, 5}), 50);
    }
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{1000, 0}));
    Say(kAgentMoves, {1, 510.f, 0.f});
    Live(6000);
    EXPECT_NEAR(AgGetAgentPlace(1).x, 557, 4);
}

TEST_F(Agents, FlagsMayChangeWhileOnlyTheClientsAgentStillWalks) {
    Add({1});
    Say(kAgentMoves, {1, 150.f, 0.f});
    Say(kAgentFlags, {1, kAgNeverBlocks});
    EXPECT_EQ(OnServer(1).State().flags, 0u);
    Live(400);
    Say(kTick, {100});
    Say(kAgentFlags, {1, kAgNeverBlocks});
    EXPECT_EQ(OnServer(1).State().flags, kAgNeverBlocks);
    EXPECT_EQ(AgGetWorld().client[1].State().flags, kAgNeverBlocks);
    EXPECT_NEAR(AgGetAgentPlace(1).x, 120, 0.01);
    Live(150);
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{150, 0}));
}

TEST_F(Agents, AnAgentWithoutSpeedWaitsAndKeepsItsGoal) {
    Add({1});
    Say(kAgentMoves, {1, 600.f, 0.f});
    Live(1000);
    Say(kAgentSpeed, {1, 0.f});
    Live(5000);
    EXPECT_NEAR(AgGetAgentPlace(1).x, 300, 0.01);
    Say(kAgentSpeed, {1, 300.f});
    Live(1100);
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{600, 0}));
}

TEST_F(Agents, AThingNeedsAStyleOnlyToMove) {
    const auto spawn = [](float speedFactor, uint32_t arrivalTime) {
        return Message(kAgentSpawned, {1, 0, uint32_t(AgKind::kPlainGadget), 0, 10.f, 10.f, 0, 1.f, 0.f, 99, 0.f,
                                       speedFactor, 20.f, 0, 10.f, arrivalTime, 0, 100'000});
    };
    world.Tell(spawn(0, 101'000));
    EXPECT_FALSE(AgAgentExists(1));
    world.Tell(spawn(0, 0));
    EXPECT_TRUE(AgAgentExists(1));
    Say(kAgentSpeed, {1, 100.f});
    Say(kAgentMoves, {1, 110.f, 10.f});
    Live(500);
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{10, 10}));
    Say(kAgentMoveStyle, {1, 1.f, 1});
    Say(kAgentMoves, {1, 110.f, 10.f});
    Live(1500);
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{110, 10}));
}

TEST_F(Agents, AnIdIsFreeAgainInTheBatchThatRemovedAll) {
    Add({1});
    Say(kAgentAnnounced, {0, 0});
    EXPECT_FALSE(AgAgentExists(1));
    EXPECT_EQ(AgGetAgentInfo(1).kind, AgKind::kPlainGadget);
    world.Tell(Message(kServerTime, {5}).Add(Spawn{1, {7, 7}}.ToMessage()));
    EXPECT_EQ(s_told, (Told{{1, Code::kRemoved}, {1, Code::kCreated}}));
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{7, 7}));
}

TEST_F(Agents, BadMessagesChangeNeitherView) {
    Add({1, {10, 10}});
    for (const Bytes& message :
         {Message(kAgentMoves, {1, NAN, 0.f}), Message(kAgentMoves, {1, 7000.f, 0.f}),
          Message(kAgentPlaced, {1, 0.f, INFINITY}), Message(kAgentMoves, {5}), Message(kAgentTurns, {1, 3.2f, 1.f}),
          Message(kAgentTurns, {1, 1.f, 0.f}), Message(kAgentSpeed, {1, -1.f}), Message(kAgentMoveStyle, {1, 0.f, 1}),
          Message(kAgentFaces, {1, NAN, 0.f, 1}), Message(kTick, {-1}), Spawn{1}.ToMessage(),
          Spawn{2, {}, kRefused}.ToMessage(), Spawn{2, {}, 0, AgKind(6)}.ToMessage(), Spawn{2, {1e5f, 0}}.ToMessage(),
          Spawn{0}.ToMessage()})
        EXPECT_TRUE(world.Tell(message));
    Live(100);
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{10, 10}));
    EXPECT_EQ(AgGetAgentFacing(1), (Vec2{1, 0}));
    EXPECT_EQ(s_told, Told{});
    Say(kAgentMoves, {1, 310.f, 10.f});
    EXPECT_EQ(OnServer(1).State().arrivalTime, 101'100u);
}

TEST_F(Agents, APredictionHoldsUntilTheServerGoesElsewhere) {
    Add({1});
    AgAgentMoveTo(1, {900, 0}, 1, kAgFaceForward, 0);
    Live(400);
    Say(kAgentMoves, {1, 900.f, 0.f});
    Live(600);
    EXPECT_NEAR(AgGetAgentPlace(1).x, 300, 0.01);
    Say(kAgentMoves, {1, 180.f, 600.f});  // turns off at (180, 0), which the client has already passed
    Live(2000);
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{180, 600}));
}

// A time that is half of the clock's range away must not count as due for the timer alone: it would fire without end.
TEST_F(Agents, TheServerCanSetItsClockByHalfOfItsRange) {
    constexpr uint32_t kHalf = 0x80000000, kSlot = 64;
    for (uint32_t start = 1; start < kSlot; ++start) {
        Say(kServerTime, {start});
        Add({1});
        Say(kServerTime, {kHalf});
        Live(100);
        Say(kAgentRemoved, {1});
        Live(50);
    }

    struct Check : AgTimerEntry {
        void OnDue() override {
            if (TimeBefore()(AgGetServerTime(), due))
                AgTimerScheduleEarliest(*this, 1, {&due, 1});
            else
                Cancel();
        }
        uint32_t due = 1000;
    } check;
    Say(kServerTime, {check.due + kHalf});
    check.OnDue();
    Live(50);
    EXPECT_EQ(check.Due(), check.due);
}

TEST_F(Agents, TimersFireInOrderAndKeepTheirDelayWhenTheClockIsSet) {
    struct Timer : AgTimerEntry {
        Timer(uint32_t key, std::string& log) : AgTimerEntry(key), key(key), log(log) {}
        void OnDue() override {
            Cancel();
            log += std::to_string(key) + '@' + std::to_string(AgGetServerTime()) + ' ';
        }
        uint32_t key;
        std::string& log;
    };
    std::string log;
    Timer first(1, log), second(2, log), third(3, log);
    AgTimerScheduleServer(second, 100'030);
    AgTimerScheduleServer(first, 100'030);
    Say(kServerTime, {-20});
    const uint32_t times[] = {5, 0xFFFFFFF0, 0xFFFFFFEE};
    AgTimerScheduleEarliest(third, 3, times);
    Say(kTick, {30});
    EXPECT_EQ(log, "3@4294967280 1@10 2@10 ");
}

TEST_F(Agents, TenMinutesOfWalkingOnAPoorConnectionShowNoJump) {
    constexpr AgentId kWalkers = 12;
    constexpr float kSpeed = 0.3f;  // per ms
    std::mt19937 random(7);
    auto upTo = [&](uint32_t most) { return uint32_t(random() % (most + 1)); };
    auto anywhere = [&] { return float(upTo(5000)) - 2500; };
    Say(kServerTime, {-300'000});
    Vec2 goals[kWalkers + 1];
    uint32_t arrivals[kWalkers + 1] = {};
    for (AgentId id = 1; id <= kWalkers; ++id) Add({id, goals[id] = {anywhere(), anywhere()}});

    std::deque<std::pair<uint32_t, Bytes>> onTheLine;
    for (uint32_t now = 0, sent = 0; now < 660'000;) {
        const uint32_t frame = 1 + upTo(99);
        for (now += frame; sent + 100 <= now; sent += 100) {
            Bytes batch = Message(kTick, {100});
            // Nobody walks in the first 20 seconds. The client's clock needs some time to find out how far it has to
            // stay behind the server's.
            for (AgentId id = 1; id <= kWalkers && sent > 20'000 && sent < 620'000; ++id) {
                if (sent < arrivals[id]) continue;
                const Vec2 from = std::exchange(goals[id], {anywhere(), anywhere()});
                arrivals[id] = sent + uint32_t(Distance(from, goals[id]) / kSpeed) + upTo(1000);
                batch.Add(Message(kAgentMoves, {id, goals[id].x, goals[id].y}));
            }
            onTheLine.emplace_back(sent + 100 + upTo(400), batch);
        }
        Vec2 before[kWalkers + 1];
        for (AgentId id = 1; id <= kWalkers; ++id) before[id] = AgGetAgentPlace(id);
        for (; !onTheLine.empty() && onTheLine.front().first <= now; onTheLine.pop_front())
            world.Tell(onTheLine.front().second);
        AgWorldAdvance(frame);
        for (AgentId id = 1; id <= kWalkers; ++id)
            EXPECT_LE(Distance(before[id], AgGetAgentPlace(id)), kSpeed * (float(frame) * 33 / 32 + 2))
                << id << " at " << now;
    }
    for (AgentId id = 1; id <= kWalkers; ++id) EXPECT_EQ(AgGetAgentPlace(id), goals[id]) << id;
}

}  // namespace
