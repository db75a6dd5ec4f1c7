#include <gtest/gtest.h>

#include "Settings/Pref.h"
#include "sample/servers/Game/Travel.h"
#include "test/Client/LocalGame.h"

namespace {

using namespace GameMessages;

TEST(Travel, LeadsOnlyToKnownPlacesAndListsThem) {
    struct Case {
        const char16_t* line;
        bool isPlace;
    };
    for (const auto& [line, isPlace] : {Case{u"travel 2", true},
                                        {u"observe 3", true},
                                        {u"travel 0", false},  // map 0 is for character creation
                                        {u"travel 9", false},
                                        {u"travel harbour", false},
                                        {u"observe harbour", false}}) {
        SCOPED_TRACE(std::filesystem::path(line));
        LocalServer server(55);
        LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
        ada.told.clear();
        ada.Command(line);
        EXPECT_EQ(ada.Get<Travel>().IsLeaving(), isPlace);
        const Bytes answer = Message(kLinePiece).CountedText(EncodeText(100348, u"1, 2, 3, 4, 55, 796"));
        EXPECT_EQ(ada.CountTold(answer), !isPlace);
    }
}

TEST(Travel, LeavesTheWayBackOpenIfTheConnectionIsLostOnTheWayOut) {
    LocalServer server(2);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.Command(u"travel 55");
    ada.Get<Travel>().OnLeave();
    EXPECT_TRUE(server.world.tickets.contains(ada.ticket.key));
}

struct SilentConnection final : Connection {
    void Send(std::span<const uint8_t>) override {}
    void Close() override {}
    Endpoint Local() const override { return {}; }
    const std::string& Name() const override { return name; }
    const std::string name;
};

// If one account played twice, it could trade with itself.
TEST(GameServer, LetsAnAccountPlayOnlyOnceEvenIfTwoClientsConnectTogether) {
    const Owned<HProfile> settings(ProfileCreate());
    ProfileSetString(settings, u"Accounts", u"file", (SampleFolder() / "accounts.ini").u16string().c_str());
    World world(settings);
    const Account& account = *world.accounts.Find(u"second@example.com");
    Ticket ticket = {.account = account.Id(), .address = {}, .map = 55};
    world.Issue(ticket);
    const Bytes preamble = Bytes()
                               .Zeros(12)
                               .U32(ticket.value)
                               .U32(ticket.map)
                               .U32(ticket.key)
                               .Add(account.Id())
                               .Add(account.characters[0].Id())
                               .Zeros(8);
    const Bytes key = Bytes().U8(0).U8(3).U8(1);
    SilentConnection connection;
    const auto first = OpenGame(world, connection), second = OpenGame(world, connection);
    const auto receive = [](Session& session, ByteCursor data) { session.OnReceive(data); };
    receive(*first, preamble);
    receive(*second, preamble);
    receive(*first, key);
    EXPECT_THROW(receive(*second, key), std::runtime_error);
}

TEST(Preferences, OfNewCharactersAreNotThoseOfTheLastOne) {
    constexpr uint32_t kShowsFirstItem = 48;
    LocalGame game(2);
    PrefSetFlag(kShowsFirstItem, false);
    game.Settle();
    EXPECT_TRUE(PrefGetFlag(kShowsFirstItem));
}

}  // namespace
