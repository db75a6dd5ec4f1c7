#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <tuple>

#include "Base/rtl/Owned.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/Scenes.h"
#include "test/Client/LocalGame.h"

namespace {

using namespace GameMessages;

class Scene : public testing::Test, public Player {
protected:
    Scene() {
        std::filesystem::create_directory(folder);
        ProfileSetString(settings, u"Game", u"scenes", folder.u16string().c_str());
        number = 7;
        place = {100, 0, 0};
    }
    ~Scene() override { std::filesystem::remove_all(folder); }

    void Tell(const Bytes& message) override { told += message.ToString(); }
    void Answer(const Bytes&) override {}
    void Write(const std::string& name, const char* text) { std::ofstream(folder / (name + ".scene")) << text; }
    void Expect(const Bytes& bytes) { EXPECT_EQ(std::exchange(told, {}), bytes.ToString()); }

    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("scenes." + std::to_string(getpid()));
    Owned<HProfile> settings{ProfileCreate()};
    World world{settings};
    Scenes scenes{world, *this};
    std::string told;
};

TEST_F(Scene, SendsItsFieldsWithPausesBetween) {
    Write("a",
          "# one\nsend 160 u8:1 u32:me+0x10 float:x-0.5 u16s:1,2  # two\nwait 0.25\n"
          "send 93 text:\"a b\"/\"c d\" id:32513\n"
          "send 261 bytes: u8:7 id:32513 u8:8\n");
    EXPECT_TRUE(scenes.OnCommand(u"scene a"));
    scenes.OnTick(200);
    Expect(Bytes().U16(160).U8(1).U32(23).Float(99.5f).U16(2).U16(1).U16(2));
    scenes.OnTick(100);
    const Bytes script = Bytes().U8(7).Text(u"\x8101\x0101").U16(0).U8(8);
    Expect(Bytes().U16(93).CountedText(u"a b").CountedText(u"\x8101\x0101").U16(261).CountedBytes(script));
}

TEST_F(Scene, StartsOtherScenesByAnswersAndPlaces) {
    Write("town", "on 63 5 bell\nnear 0 0 50 bell\n");
    Write("bell", "send 1\nwait 1\n");
    scenes.Play("town");
    scenes.OnMessage({63, {{.number = 4}}});
    scenes.OnTick(100);
    Expect({});
    scenes.OnMessage({63, {{.number = 5}}});
    scenes.OnMessage({63, {{.number = 5}}});
    Expect(Bytes().U16(1));
    for (const float x : {20, 90, 20}) {
        place.x = x;
        scenes.OnTick(100);
    }
    Expect(Bytes().U16(1));
}

TEST_F(Scene, PlaysOtherScenesForNewcomersAndByLevel) {
    Write("town", "greet newcomer\nplay veteran 10\nsend 1\n");
    Write("newcomer", "send 2\n");
    Write("veteran", "send 3\n");
    const std::tuple<uint32_t, uint32_t, Bytes> cases[] = {
        {1, 0, Bytes().U16(2).U16(1)}, {1, 40, Bytes().U16(1)}, {9, 0, Bytes().U16(1)}, {10, 0, Bytes().U16(3).U16(1)}};
    for (const auto& [level, experience, told] : cases) {
        character.level = level;
        character.experienceInLevel = experience;
        scenes.Play("town");
        Expect(told);
        scenes.OnTick(100);
    }
}

TEST_F(Scene, EndsAtAMistakeAndStaysInItsFolder) {
    for (const char* mistake : {"send 1 u9:3", "play nowhere", "on 61 100 nowhere", "end nowhere"}) {
        Write("bad", (std::string(mistake) + "\nsend 2\n").c_str());
        EXPECT_TRUE(scenes.Play("bad"));
        Expect({});
        scenes.OnTick(100);
    }
    EXPECT_FALSE(scenes.Play("../" + folder.filename().string() + "/bad"));
}

TEST(SceneOfSomebody, NamesAnAgentThatIsntThere) {
    LocalServer server(55);
    try {
        server.Join(u"Ada Lovelock").Get<Moving>().Walk(1234, {});
        FAIL() << "nobody can walk";
    } catch (const std::runtime_error& error) {
        EXPECT_NE(std::string(error.what()).find("1234"), std::string::npos) << error.what();
    }
}

TEST(CutScene, IsOverWhenThePlayerSkipsIt) {
    LocalServer server(55);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.Command(u"scene cinematic");
    ada.Ask(Message(kSkipCinematic));
    ada.Command(u"scene cinematic");
    EXPECT_EQ(ada.CountTold(Message(kCinematicBegins)), 2) << "it can begin again at once";
    server.Pass(1000);
    ada.Ask(Message(kSkipCinematic));
    server.Pass(60'000);
    EXPECT_EQ(ada.CountTold(Message(kCinematicTrackBegins).U8(2)) + ada.CountTold(Message(kCinematicEnds)), 0);
}

TEST(SceneOfSomebody, BeginsOnceThePlayerHasArrivedUnlessTheyWentElsewhere) {
    constexpr uint32_t kLamplighter = 304;
    LocalGame game(55);
    LocalGame::Guest& own = game.Own();
    const auto opensStorage = [&] {
        own.told.clear();
        own.Get<Scenes>().OnTick(100);
        return own.CountTold(Message(kWindowOpened).U32(kLamplighter).U8(0).U32(1));
    };
    const Place there = *own.Get<Moving>().PlaceOf(kLamplighter);
    own.Ask(Message(kTalkTo).U32(kLamplighter).U8(0));
    EXPECT_FALSE(opensStorage());
    own.Get<Moving>().PutAt(there);
    EXPECT_TRUE(opensStorage());
    EXPECT_FALSE(opensStorage());
    own.Ask(Message(kTalkTo).U32(kLamplighter).U8(0).Add(Message(kMoveToPoint)).Float(0).Float(0).U32(0));
    own.Get<Moving>().PutAt(there);
    EXPECT_FALSE(opensStorage());

    const Place next = {there.x + 500, there.y, 0};
    own.Ask(Message(kTalkTo).U32(kLamplighter).U8(0));
    own.Get<Moving>().RemoveFromView(kLamplighter);
    own.Get<Moving>().ShowCharacter(kLamplighter, 34, next, 0);
    own.Get<Moving>().PutAt(there);
    EXPECT_FALSE(opensStorage()) << "the lamplighter has walked on";
    own.Get<Moving>().PutAt(next);
    EXPECT_TRUE(opensStorage());
}

TEST(SceneOfSomebody, DoesntBeginForAPlayerWhoFallsOnTheWay) {
    constexpr uint32_t kLamplighter = 304, kWolf = Fight::kFirstFoe, kDead = 0x10;
    LocalGame game(2);
    LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    mira.character.level = 1;
    for (const char* scene : {"townsfolk", "harbour-places"}) mira.Get<Scenes>().Play(scene);
    Moving& moving = mira.Get<Moving>();
    EXPECT_TRUE(game.Within(60, [&] {
        const Place wolf = *moving.PlaceOf(kWolf);
        moving.PutAt({wolf.x + 50, wolf.y, 0});  // too far from the lamplighter to reach him, however slow the test is
        mira.Ask(Message(kTalkTo).U32(kLamplighter).U8(0));
        return mira.CountTold(Message(kAgentStatusChange).U32(mira.number).U32(kDead)) > 0;
    }));
    EXPECT_FALSE(mira.CountTold(Message(kWindowOpened).U32(kLamplighter).U8(0).U32(1)));
}

// Checks what one player's client shows. Two of the people walk about.
TEST(PeopleOfScenes, TurnToWhoeverSpeaksToThem) {
    constexpr AgentId kGuard = 100, kFisherman = 303, kCaptain = 306, kCrier = 307;
    constexpr float kAhead = 0.95f;  // the cosine of the greatest angle that counts as ahead
    LocalGame game(55);
    LocalGame::Guest &ada = game.Own(), &mira = game.Join(u"Mira Thorn");
    game.Command(u"scene guard");
    game.Play(1);
    const auto step = [&](LocalGame::Guest& guest, AgentId person, Vec2 side) {
        const Place at = *ada.Get<Moving>().PlaceOf(person);
        guest.Get<Moving>().PutAt({at.x + 100 * side.x, at.y + 100 * side.y, 0});
    };
    const auto speak = [&](LocalGame::Guest& guest, AgentId person, Vec2 side) {
        step(guest, person, side);
        guest.Ask(Message(kTalkTo).U32(person).U8(0));
    };
    const auto looks = [&](AgentId person, Vec2 side) {
        return game.Within(4, [=] { return Vec2Dot(AgGetAgentFacing(person), side) > kAhead; });
    };
    const Vec2 usual = AgGetAgentFacing(kCrier), north = {0, 1}, east = {1, 0}, west = {-1, 0};
    for (const AgentId person : {kGuard, kFisherman, kCaptain, kCrier})
        for (const Vec2 side : {east, north, west, Vec2{0, -1}}) {
            SCOPED_TRACE(std::to_string(person) + " from " + std::to_string(side.x) + ", " + std::to_string(side.y));
            speak(ada, person, side);
            EXPECT_TRUE(looks(person, side));
        }
    const LocalGame::Guest& newcomer = game.Join(u"Bo Wren");
    step(ada, kCrier, east);
    EXPECT_TRUE(looks(kCrier, east)) << "while he speaks";
    EXPECT_NEAR(newcomer.Get<Moving>().PlaceOf(kCrier)->facing, 0, 0.3f);
    speak(mira, kCrier, north);
    EXPECT_FALSE(looks(kCrier, north)) << "he is still talking to the first player";
    ada.Get<Moving>().PutAt({0, 500, 0});
    EXPECT_TRUE(looks(kCrier, north)) << "then";
    mira.Get<Moving>().PutAt({0, 500, 0});
    EXPECT_TRUE(looks(kCrier, usual)) << "afterwards";
    EXPECT_TRUE(game.Within(20, [] { return AgGetAgentVelocity(kGuard) != Vec2{}; })) << "he goes on with his round";
}

TEST(SharedScenes, EndForAllWhenThePlayerWhoStartedThemLeaves) {
    LocalGame game(55);
    const LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    const Bytes dawn = Message(kWeather).U16(0).U16(3).U32(3000);
    game.Command(u"scene dusk");
    EXPECT_EQ(mira.CountTold(dawn), 0);
    game.Own().Get<Scenes>().OnLeave();
    EXPECT_EQ(mira.CountTold(dawn), 1);
}

TEST(SharedScenes, KeepAGateClosedUntilTheLastPlayerWhoClosedItLeaves) {
    constexpr uint32_t kShuts = 1, kOpens = 9;  // the gate's sequences
    const auto hears = [](LocalGame::Guest& guest, bool isClosed) {
        const auto ways = guest.CountTold(Message(kPropGates).U16(1).U32(isClosed).U32(1));
        EXPECT_EQ(guest.CountTold(Message(kPropAnimation).U16(1).U8(isClosed ? kShuts : kOpens).U32(2)), ways);
        guest.told.clear();
        return ways;
    };
    LocalGame game(55);
    LocalGame::Guest& own = game.Own();
    own.Get<Scenes>().Play("lever-pulled");
    LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    EXPECT_EQ(hears(mira, true), 1) << "newcomers see it closed";
    mira.Get<Scenes>().Play("lever-pulled");
    own.Get<Scenes>().OnLeave();
    EXPECT_EQ(hears(mira, false), 0);
    mira.Get<Scenes>().OnLeave();
    EXPECT_EQ(hears(own, false), 1);
}

}  // namespace
