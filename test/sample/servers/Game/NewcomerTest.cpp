// Newcomers see the same world as the players who were there before, whatever has happened. Each test has two players,
// with a game state for each. It compares what the two game states know about everybody.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Client/AgentViews.h"
#include "Client/Char/ChCli.h"
#include "Client/CharData.h"
#include "Client/Item/ItCli.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Companions.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Ground.h"
#include "sample/servers/Game/Moving.h"
#include "test/Client/LocalGame.h"

namespace {

using namespace GameMessages;

using Guest = LocalServer::Guest;

// Records what the game state only passes on to the agents' views.
class Sights : public AgentViews {
public:
    struct Sight {
        uint32_t guild = 0, primary = 0, secondary = 0, dance = 0;
        bool isCapeShown = true;
        float swing = 0;
    };
    Sights() { SetViews(this); }
    ~Sights() override { SetViews(nullptr); }

    // Advances the agents, and ends the dances of those who walk.
    void Advance(uint32_t ms) {
        constexpr uint32_t kFrameMs = 20;  // during long frames, agents overshoot the corners of their way
        for (; ms > kFrameMs; ms -= kFrameMs) AgWorldAdvance(kFrameMs);
        AgWorldAdvance(ms);
        for (auto& [agent, sight] : all)
            if (AgAgentExists(agent) && AgGetAgentVelocity(agent) != Vec2{}) sight.dance = 0;
    }
    std::map<AgentId, Sight> all;

private:
    void AvDestroyCharacter(AgentId agent) override { all.erase(agent); }
    void AvSetGuild(AgentId agent, uint32_t guild) override { all[agent].guild = guild; }
    void AvSetCapeShown(AgentId agent, bool isShown) override { all[agent].isCapeShown = isShown; }
    void AvSetAttackTiming(AgentId agent, float time, float) override { all[agent].swing = time; }
    void AvSetProfessions(AgentId agent, uint32_t primary, uint32_t secondary) override {
        all[agent].primary = primary;
        all[agent].secondary = secondary;
    }
    void AvQueueCharAction(AgentId agent, const AvCharAction& action) override {
        constexpr uint32_t kLoops = 0x10;
        const bool fights = std::holds_alternative<AvAction::Attack>(action) ||
                            std::holds_alternative<AvAction::UseSkill>(action) ||
                            std::holds_alternative<AvAction::Cast>(action);
        const auto* animation = std::get_if<AvAction::Animate>(&action);
        if (animation || fights) all[agent].dance = animation && animation->flags & kLoops ? animation->sequence : 0;
    }
    void AvQueueCharEffectOrRecord(AgentId agent, const AvCharChange& change) override {
        const auto* status = std::get_if<AvEffect::StatusChange>(&change);
        if (status && status->status & kStatusDead) all[agent].dance = 0;
    }
};

struct Knowledge {
    std::string words;
    Vec2 place, velocity, facing;
    ChCliEnergyAndHealth pools;
};

Knowledge Describe(AgentId agent, const Sights::Sight& sight) {
    const ChCliCharRecord& record = ChCliAgentGetCharRecord(agent);
    std::ostringstream words;
    words << std::filesystem::path(ChCliAgentGetNameText(agent)).string() << " level " << ChCliAgentGetLevel(agent)
          << " looks " << record.appearance << " disguise " << ChCliAgentGetAppearanceOverride(agent) << " model "
          << record.modelFile << " professions " << sight.primary << ' ' << sight.secondary << " guild " << sight.guild
          << " title " << ChCliPlayerGetTitle(agent) << " cape " << sight.isCapeShown << " dances " << sight.dance
          << " swings " << sight.swing << " wears";
    for (uint32_t slot = 0; slot < kEquipSlots; ++slot) {
        const uint32_t item = ChCliAgentGetViewSlotItem(agent, slot);
        words << ' ' << item << ':' << (item ? ItCliItemGetInfo(item).dye : 0);
    }
    return {words.str(), AgGetAgentPlace(agent), AgGetAgentVelocity(agent), AgGetAgentFacing(agent),
            ChCliAgentGetEnergyAndHealth(agent)};
}

std::map<AgentId, Knowledge> KnownTo(const Guest& guest) {
    constexpr uint32_t kRestMs = 50;
    constexpr AgentId kMost = 3000;
    GameWorld client;
    Sights sights;
    AgSetWorldBounds({-9000, -9000, 9000, 9000});
    for (const Bytes& message : guest.told) {
        EXPECT_TRUE(client.Tell(message));
        ByteCursor rest = message;
        uint16_t id = 0;
        uint32_t ms = 0;
        if (ByteCursorTake(rest, id) && id == kTick && ByteCursorTake(rest, ms)) sights.Advance(ms);
    }
    sights.Advance(kRestMs);
    std::map<AgentId, Knowledge> known;
    for (AgentId agent = 1; agent < kMost; ++agent)
        if (AgGetAgentInfo(agent).kind == AgKind::kCharacter) known[agent] = Describe(agent, sights.all[agent]);
    return known;
}

// Two players in a field with a single wolf. Several foes would get in each other's way.
struct Story {
    void Pass(uint32_t ms) {
        constexpr uint32_t kStepMs = 100;
        for (uint32_t passed = 0; passed < ms; passed += kStepMs) server.Pass(kStepMs);
    }
    uint32_t Wolf() const { return ada.Get<Fight>().AnyFoeNear(kLair, 5000); }  // 0: the next wolf hasn't appeared yet

    static constexpr Place kLair = {450, 3800, 0};
    LocalServer server{kMap};
    Guest &ada = Begin(server), &bram = server.Join(u"Bram Holt");

private:
    static constexpr uint32_t kMap = 9;
    static Guest& Begin(LocalServer& server) {
        const auto set = [&](const char16_t* key, std::initializer_list<uint32_t> numbers) {
            for (uint32_t i = 0; uint32_t number : numbers)
                ProfileSetUInt(server.world.settings, MapSettingsSection(kMap).c_str(), key, number, i++);
        };
        set(u"start", {0, 4800});
        set(u"field", {1});
        set(u"wolves", {uint32_t(kLair.x), uint32_t(kLair.y)});
        return server.Join(u"Ada Lovelock");
    }
};

void Walk(Guest& guest, float x, float y) { guest.Ask(Message(kMoveToPoint).Float(x).Float(y).U32(0)); }
void WalkByKeys(Guest& guest, Place from, float dx, float dy, uint32_t facing = 1) {
    guest.Ask(Message(kMoveByKeys).Float(from.x).Float(from.y).U32(from.plane).Float(dx).Float(dy).U32(facing));
}
void Turn(Guest& guest, float heading) { guest.Ask(Message(kTurn).Float(heading).Float(1)); }
void ApproachWolf(Story& story) {
    Moving& moving = story.bram.Get<Moving>();
    if (const std::optional<Place> wolf = moving.PlaceOf(story.Wolf())) moving.PutAt({wolf->x, wolf->y + 60, 0});
}

// What Bram does, and how long it takes.
constexpr struct {
    const char* name;
    void (*act)(Story& story);
    uint32_t ms;
} kDeeds[] = {
    {"walks", [](Story& story) { Walk(story.bram, -700, 5600); }, 1500},
    {"is walking backwards", [](Story& story) { WalkByKeys(story.bram, story.bram.place, 0, 500, 4); }, 500},
    {"walks north by key", [](Story& story) { WalkByKeys(story.bram, story.bram.place, 0, 90); }, 1000},
    {"looks south-west", [](Story& story) { Turn(story.bram, -2.4f); }, 2000},
    {"keeps turning", [](Story& story) { Turn(story.bram, INFINITY); }, 300},
    {"turns, then walks on",
     [](Story& story) {
         Turn(story.bram, INFINITY);
         story.Pass(300);
         WalkByKeys(story.bram, story.bram.place, 0, 90);
     },
     2000},
    {"follows a friend, who walks on",
     [](Story& story) {
         Walk(story.ada, story.ada.place.x - 600, story.ada.place.y);
         story.Pass(1000);
         story.bram.Ask(Message(kFollow).U32(story.ada.number));
     },
     6000},
    {"takes the bow", [](Story& story) { story.bram.Ask(Message(kChooseWeaponSet).U8(1)); }, 300},
    {"shows no cape", [](Story& story) { story.bram.Ask(Message(kShowPieces).U32(0).U32(3)); }, 300},
    {"shows a title", [](Story& story) { story.bram.Ask(Message(kShowTitle).U32(1)); }, 300},
    {"has new looks", [](Story& story) { story.bram.Ask(Message(kBuyLooks).U32(0x01108040)); }, 300},
    {"learns a second profession",
     [](Story& story) { story.bram.Ask(Message(kSetSecondaryProfession).U32(story.bram.number).U8(3)); }, 300},
    {"gains a level",
     [](Story& story) {
         story.bram.character.level = 1;
         for (int mission = 0; mission < 4; ++mission) story.bram.Command(u"reward");
     },
     300},
    {"dances", [](Story& story) { story.bram.Command(u"dance"); }, 300},
    {"dances beside a friend, and follows",
     [](Story& story) {
         story.bram.Get<Moving>().PutAt({story.ada.place.x + 60, story.ada.place.y, 0});
         story.bram.Command(u"dance");
         story.Pass(300);
         story.bram.Ask(Message(kFollow).U32(story.ada.number));
     },
     1000},
    {"picks up what lies a step away",
     [](Story& story) {
         const Place at = story.bram.place;
         story.bram.Get<Ground>().Drop(Item::Make("claw"), {at.x + 80, at.y, 0});
         story.bram.Ask(Message(kPickUpItem).U32(0x8000).U8(0));
     },
     1000},
    {"waves", [](Story& story) { story.bram.Command(u"wave"); }, 300},
    {"brings companions", [](Story& story) { story.bram.Command(u"companions"); }, 300},
    {"leaves the guild", [](Story& story) { story.bram.Ask(Message(kLeaveGuild).U32(1)); }, 300},
    {"uses a skill", [](Story& story) { story.bram.Ask(Message(kUseSkill).U32(5).U32(0).U32(0).U8(0)); }, 300},
    {"fights a wolf",
     [](Story& story) {
         ApproachWolf(story);
         story.bram.Ask(Message(kAttack).U32(story.Wolf()).U8(0));
     },
     5000},
    {"falls while turning",
     [](Story& story) {
         Turn(story.bram, INFINITY);
         // There is a limit, because Bram's companions may keep him alive for good.
         for (int second = 0; second < 1000 && !story.bram.Get<Fight>().HasFallen(); ++second) {
             ApproachWolf(story);
             story.Pass(1000);
         }
     },
     500},
};

// Foes stop where they touch somebody, but the server only notices this when they set out again. So a wolf's place is
// only compared if `isWolfFree`.
void ExpectTheSame(const Guest& one, const Guest& other, bool isWolfFree, const std::string& story) {
    // Places may differ by this much, because clients are a little ahead of the server, or behind it.
    constexpr float kStep = 50;
    const std::map<AgentId, Knowledge> before = KnownTo(one), now = KnownTo(other);
    EXPECT_EQ(before.size(), now.size()) << story;
    for (const auto& [agent, known] : before) {
        if (!now.contains(agent)) continue;
        SCOPED_TRACE("agent " + std::to_string(agent) + ": " + story);
        const Knowledge& same = now.at(agent);
        EXPECT_EQ(known.words, same.words);
        EXPECT_NEAR(known.pools.health, same.pools.health, 2);
        EXPECT_NEAR(known.pools.energy, same.pools.energy, 0.5f);
        if (agent >= Fight::kFirstFoe && !isWolfFree) continue;
        const Vec2 way = known.place - same.place;
        EXPECT_LT(std::hypot(way.x, way.y), kStep);
        EXPECT_TRUE(known.velocity != Vec2{} || Vec2Dot(known.facing, same.facing) > 0.9f);
    }
}

class Newcomer : public testing::TestWithParam<uint32_t> {};

TEST_P(Newcomer, KnowsAllThatTheOthersKnow) {
    constexpr uint32_t kDone = 4;
    std::minstd_rand random(GetParam());
    Story story;
    std::string told;
    for (uint32_t i = 0; i < kDone; ++i) {
        const auto& deed = kDeeds[i ? random() % std::size(kDeeds) : GetParam() % std::size(kDeeds)];
        told += std::string(deed.name) + ", ";
        deed.act(story);
        story.Pass(deed.ms);
    }
    const Guest& mira = story.server.Join(u"Mira Thorn");
    story.Pass(1000);
    ExpectTheSame(story.ada, mira, false, told);
}

INSTANTIATE_TEST_SUITE_P(After, Newcomer, testing::Range(0u, 2 * uint32_t(std::size(kDeeds))));

TEST(NewcomerInTheField, SeesWhereTheWolfGoes) {
    Story story;
    while (Distance(*story.ada.Get<Moving>().PlaceOf(story.Wolf()), story.kLair) < 20) story.Pass(100);
    const Guest& mira = story.server.Join(u"Mira Thorn");
    story.Pass(1000);
    ExpectTheSame(story.ada, mira, true, "the wolf goes for a walk");
}

TEST(NewcomerInTheField, KnowsAWolfWithTheNumberOfADeadOne) {
    Story story;
    const uint32_t first = story.Wolf();
    do {
        while (const uint32_t wolf = story.Wolf())
            story.ada.Get<Fight>().LetCompanionStrike(story.ada.number, wolf, false);
        while (!story.Wolf()) story.Pass(1000);
    } while (story.Wolf() != first);
    const Guest& mira = story.server.Join(u"Mira Thorn");
    ExpectTheSame(story.ada, mira, false, "the wolves' numbers begin again");
}

TEST(Friend, StopsTurningToFollowSomebodyNearby) {
    Story story;
    story.bram.Get<Moving>().PutAt({story.ada.place.x + 60, story.ada.place.y, 0});
    Turn(story.bram, INFINITY);
    story.Pass(300);
    story.bram.Ask(Message(kFollow).U32(story.ada.number));
    story.Pass(1000);
    const Guest& mira = story.server.Join(u"Mira Thorn");
    ExpectTheSame(story.ada, mira, false, "Bram is beside Ada already");
}

TEST(Friend, IsFollowedUntilThePlayerWantsSomethingElseOrTheFriendLeaves) {
    Story story;
    const auto distanceAfter = [&](const Bytes& plan, float friendsWay, bool comesBack = false) {
        story.bram.Ask(plan);
        story.ada.hasEntered = !comesBack;
        story.Pass(100);
        story.ada.hasEntered = true;
        Walk(story.ada, story.ada.place.x + friendsWay, story.ada.place.y);
        story.Pass(5000);
        return Distance(story.ada.place, story.bram.place);
    };
    const Bytes follow = Message(kFollow).U32(story.ada.number);
    EXPECT_LT(distanceAfter(follow, 900), 150);
    EXPECT_GT(distanceAfter(Message(kCancelAction), -900), 700);
    EXPECT_LT(distanceAfter(follow, 0), 150);
    EXPECT_GT(distanceAfter({}, 900, true), 700);
}

// In a corner, the server takes over the place that the client reports. If the server kept its own place, the client
// would jump back there.
TEST(Friend, StopsInTheCornerIntoWhichThePlayerHasRun) {
    struct Corner : Ways {
        Corners Trace(Place, float, float) const override { return {}; }
    };
    LocalGame game(55);
    Guest& mira = game.Join(u"Mira Thorn");
    const Place start = mira.place;
    const auto run = [&](float x) {
        WalkByKeys(mira, {x, start.y, 0}, 500, 0);
        game.Pass(500);
    };
    run(start.x);
    game.world.Shared<Ways::ByMap>()[55] = std::make_shared<Corner>();
    run(start.x + 200);
    EXPECT_EQ(mira.place.x, start.x + 200);
}

// A client that has somebody on the ground instead of on the bridge, or the other way round, can't find a way for them.
TEST(Friend, IsSeenOnABridgeAsSoonAsTheyRunThere) {
    constexpr uint32_t kBridge = 1;
    LocalGame game(55);
    Guest& mira = game.Join(u"Mira Thorn");
    game.Settle();
    const Place at = mira.place;
    WalkByKeys(mira, {at.x + 40, at.y, kBridge}, 500, 0);
    game.Play(1);
    EXPECT_EQ(AgGetAgentLocation(mira.number).plane, kBridge);
}

TEST(Friend, StaysInTheWorldWhateverTheClientSays) {
    LocalServer server(55);
    Guest& mira = server.Join(u"Mira Thorn");
    const Place start = mira.place;
    for (const float x : {NAN, INFINITY, 3e38f}) {
        mira.Ask(Message(kStopHere).Float(x).Float(0).U32(0));
        mira.Get<Moving>().Halt();
        server.Pass(100);
        EXPECT_EQ(Distance(mira.place, start), 0) << x;
    }
}

}  // namespace
