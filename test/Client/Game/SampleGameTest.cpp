// The real game state with the people and scenes of the sample's server.
#include <gtest/gtest.h>

#include <thread>

#include "Base/rtl/Log.h"
#include "Base/rtl/Owned.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Companions.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/Party.h"
#include "sample/servers/Game/PlayerBasics.h"
#include "sample/servers/Game/Relay.h"
#include "sample/servers/Game/Scenes.h"
#include "sample/servers/Game/Skills.h"
#include "test/Client/InMap.h"
#include "test/Const/SampleTables.h"

namespace {

struct Guest final : Player {
    Guest(World& world, uint32_t itsNumber, GameWorld* itsClient) : client(itsClient) {
        number = itsNumber;
        map = 55;
        place = {0, 300.f * float(number - 1), 0};
        character = {.name = u"Ada", .looks = 0x00100000};
        auto add = [&]<class... Services>() { (services.push_back(std::make_unique<Services>(world, *this)), ...); };
        add.operator()<PlayerBasics, Bags, Relay, Skills, Party, Moving, Fight, Companions, Scenes>();
        world.players.push_back(this);
        Enter(world);
    }
    void Tell(const Bytes& message) override {
        constexpr size_t kShown = 300;
        m_told += ' ' + Hex(message);
        if (!client || client->Tell(message)) return;
        ADD_FAILURE() << "The client hangs up at the last of these, or one before it lacks a field: ..."
                      << m_told.substr(m_told.size() - std::min(m_told.size(), kShown));
        client = nullptr;
    }
    void Answer(const Bytes& message) override { Tell(message); }
    void Hear(const std::string& hex) {
        const std::vector<uint8_t> bytes = FromHex(hex);
        ByteCursor rest = bytes;
        while (auto message = TakeMessage(rest, GameLayouts())) Player::PassToAllServices(*message);
    }

    void PutBeside(uint32_t agent) { Get<Moving>().PutAt(Get<Moving>().PlaceOf(agent).value()); }

    GameWorld* client;

private:
    std::string m_told;
};

std::u16string s_problems;
void NoteProblem(int level, const char16_t* text) {
    // Ignores the map's problems, because the test has no props.
    if (level >= kLogProblem && !std::u16string_view(text).starts_with(u"Map")) s_problems += text;
}

class SampleGame : public ::testing::Test, public InMap {
protected:
    SampleGame() {
        ProfileSetString(settings, u"Game", u"scenes", (SampleFolder() / "scenes").u16string().c_str());
        Leave();
        Say(kNextMap, {1, 55, kField});
        s_problems.clear();
        LogAddCallback(NoteProblem);
        me.emplace(world, 1, this);
    }
    ~SampleGame() override {
        LogRemoveCallback(NoteProblem);
        EXPECT_EQ(std::string(s_problems.begin(), s_problems.end()), "");
    }

    // Delivers the client's messages, and takes the scenes `seconds` further at once. The server's clock doesn't jump
    // with them.
    void Exchange(uint32_t seconds = 0) {
        me->Hear(Sent());
        for (uint32_t tick = 0; tick <= 10 * seconds; ++tick)
            for (const auto& service : me->services) service->OnTick(100);
    }

    SampleTables tables;
    Owned<HProfile> settings{ProfileCreate()};
    World world{settings};
    std::optional<Guest> me;
};

TEST_F(SampleGame, PlayersSeeEachOtherWalkAndLeave) {
    Guest other(world, 2, nullptr);
    other.Hear(Hex(Message(GameMessages::kMoveToPoint).Float(50).Float(300).U32(0)));
    ChCliMoveToPoint({0, -50});
    for (int frame = 0; frame < 30; ++frame) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        Exchange();
        AgWorldAdvance(10);
    }
    EXPECT_EQ(AgGetAgentPlace(1), (Vec2{0, -50}));
    EXPECT_EQ(AgGetAgentPlace(2), (Vec2{50, 300}));
    other.Get<PlayerBasics>().OnLeave();
    EXPECT_FALSE(AgAgentExists(2));
}

TEST_F(SampleGame, ScenesKeepTheRulesAndAnswerThePlayer) {
    for (const char* name : {"townsfolk", "developer", "watch-guard", "lever", "lesson", "prowler", "companions"})
        EXPECT_TRUE(me->Get<Scenes>().Play(name));
    Exchange(2);  // the scene gives clients time to fetch the lever's model
    me->PutBeside(100);
    ChCliTalkTo(100, false);
    Exchange();
    ChCliAnswerCharacter(1);
    Exchange();
    ASSERT_TRUE(ChCliGetCurrentQuest());
    me->Get<Scenes>().Play("guard-errand-done");
    EXPECT_EQ(ChCliGetPointBalance(kBalanceExperience), 500);

    me->PutBeside(110);
    ChCliUseGadget(110, false);
    ChCliAttribIncrease(1, 20);
    ChCliSetCompanionBehaviour(602, 2);
    ChCliPartyMoveFlag({10, 20});
    EXPECT_TRUE(ChCliUseSkill(0, 2, 120, false));
    Exchange(3);
    EXPECT_TRUE(ChCliSkillBarRechargeRemaining(0, 2));
    EXPECT_EQ(ChCliAgentGetEnergyAndHealth(120).health, 0);
    Exchange(20);
    EXPECT_FALSE(ChCliSkillBarRechargeRemaining(0, 2));
    me->PutBeside(120);
    ChCliAttack(120, false);
    Exchange(5);
    EXPECT_EQ(ChCliAgentGetEnergyAndHealth(120).health, 0);
    EXPECT_EQ(ChCliAttribGet(1, 20).rank, 1);
    EXPECT_EQ(ChCliHeroFindByAgent(602)->behaviour, 2u);
    EXPECT_EQ(ChCliGetPartyFlag(), (AgLocation{10, 20}));
}

}  // namespace
