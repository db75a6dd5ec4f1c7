#include "Client/Chat/Chat.h"
#include "Client/Mission/MsMsg.h"
#include "Net/Client/GcCharacter.h"
#include "Net/Client/GcFriend.h"
#include "Net/Client/GcGame.h"
#include "Net/Msg/MsgChannel.h"
#include "test/Net/Client/GcClient.h"

namespace {

class GcLogin : public GcClient {
protected:
    // Lets enough time pass for the game to give up on a silent server. The game checks twice.
    static void LetPatienceEnd() {
        for (uint32_t seconds : {61, 122}) LetPass(seconds);
    }
};

// Takes the place of the game state, and keeps the game server's messages with certain ids.
class GameSpy {
public:
    explicit GameSpy(std::initializer_list<uint32_t> ids) {
        s_records.clear();
        // The tables may be changed here, because nothing else reads them before the first connection.
        auto& channel = const_cast<MsgChannel&>(*MsgChannelOpen(kGameChannel));
        constexpr uint32_t kFirstOfServices = 16;  // lower ids belong to the connection
        for (uint32_t id = kFirstOfServices; id < channel.receives.size(); ++id)
            channel.receives[id].handler = [](const uint8_t*, UserWord) { return true; };
        for (uint32_t id : ids) channel.receives[id].handler = Keep;
    }
    static bool Has(uint32_t id) { return s_records.contains(id); }
    static std::u16string Text(uint32_t id) { return reinterpret_cast<const char16_t*>(s_records[id].data() + 4); }

private:
    static bool Keep(const uint8_t* record, UserWord) {
        s_records[MsgReadU32(record)].assign(record, record + 128);
        return true;
    }
    static inline std::map<uint32_t, std::vector<uint8_t>> s_records;
};

// From the login to a line of chat, whether the server wants the password or not.
TEST_F(GcLogin, LeadsIntoTheGame) {
    for (const char* form : {"Login.form=0", "Login.form=1"}) {
        QmServers servers({WriteAccounts(), form, "Map 7.file=5", "Game.firstMap=7"});
        Start(servers);
        GameSpy spy({35, 93, 97, 391, 392, 393, 404, 408});
        auto waitFor = [&](uint32_t id) { ASSERT_TRUE(WaitUntil([&] { return spy.Has(id); })) << id; };

        GcLoginStart({.account = u"PlayerOne", .password = u"abc"});
        auto friendResult = Await<GcFriendResult>(GcPosted::kFriend);
        EXPECT_EQ(std::u16string(friendResult.account), u"Dora");
        auto login = Await<GcLoginResult>(GcPosted::kLogin);
        EXPECT_EQ(login.result, 0u);
        EXPECT_EQ(std::u16string(login.account), u"playerone");
        EXPECT_EQ(Await<uint32_t>(GcPosted::kLoginState), 1u);
        GcCharacterInfo info;
        ASSERT_TRUE(GcGetCharacterInfo(0, info));
        EXPECT_EQ(std::u16string(info.name), u"Ana Lys");
        EXPECT_EQ(info.summarySize, 37u + 4 * 5);  // with four pieces of armour
        EXPECT_TRUE(GcGetCharacterInfo(1, info));
        EXPECT_FALSE(GcGetCharacterInfo(2, info));

        GcGameServerTicketAgain();
        ASSERT_EQ(Enter(), 0u);
        waitFor(392);
        MsMsgSend<kMsSendReadyWithoutMap>();
        waitFor(393);
        MsMsgSend<kMsSendCreate>(u"Cara Lys", std::array<uint8_t, 8>{1, 2});
        waitFor(391);
        GcSelectCharacter(u"Cara Lys");
        auto selected = Await<GcSelectResult>(GcPosted::kCharacterSelected);
        ASSERT_EQ(selected.result, 0u);

        GcGameServerTicket({.kind = 5, .mapId = 7, .character = u"Cara Lys", .characterId = selected.id});
        ASSERT_EQ(Enter(), 0u);
        waitFor(408);
        CommCliSendText(u"/give bow", 0);  // before the character has any bags
        MsMsgSend<kMsSendReady>(0u, 0u);
        MsMsgSend<kMsSendFilesArrived>();
        waitFor(404);
        MsMsgSend<kMsSendMapLoaded>(GcId{});
        waitFor(35);
        CommCliSendText(u"!hello", 0);
        waitFor(97);
        EXPECT_EQ(spy.Text(93), u"\x0108\x0107hello\x0001");
        GcDistrictCounts(0, 7, 0);
        EXPECT_EQ(Await<GcDistrictCountsResult>(GcPosted::kDistrictCounts).total, 1u);
        Stop();

        Start(servers);
        ASSERT_EQ(LogIn(), 0u);
        ASSERT_TRUE(GcGetCharacterInfo(0, info));
        EXPECT_EQ(std::u16string(info.name), u"Cara Lys") << "the character that was played last comes first";
        Stop();
    }
}

TEST_F(GcLogin, ReportsEachKindOfFailure) {
    struct Case {
        const char* setting;
        const char16_t* password;
        uint32_t result;
    };
    for (auto [setting, password, result] : {
             Case{"Login.fault=", u"ABC", 11}, Case{"Listen.piece=1", u"abc", 0},
             Case{"Login.fault=cut", u"abc", kGcConnectionLost},
             Case{"Login.fault=refuse", u"abc", kGcLoginServerUnreachable},
             Case{"Login.fault=silent", u"abc", kGcCancelled},  // the player cancels the login
         }) {
        QmServers servers({WriteAccounts(), setting});
        Start(servers);
        GcLoginStart({.account = u"PlayerOne", .password = password});
        if (result == kGcCancelled) {
            servers.WaitFor("login");
            GcCancelPending(GcRequest::kLogin);
        }
        EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, result) << setting;
        GcCharacterInfo info;
        EXPECT_EQ(GcGetCharacterInfo(0, info), result == 0) << setting;
        Stop();
    }
}

// Publishers replace the sample's key in the game and on the servers. Then neither works with the sample's.
TEST_F(GcLogin, NeedsServersWithTheGamesKey) {
    constexpr ServerKey kSecretKey = {1}, kPublicKey = {2};  // the generator, 2, to the power of 1
    const std::filesystem::path file = s_player->folder / "key";
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(kSecretKey.data()), kSecretKey.size());
    const std::string own = "Key.file=" + file.string(), sample = "Key.file=";
    const struct {
        const ServerKey& gameKey;
        const std::string& serverKey;
        bool canLogIn;
    } cases[] = {{kPublicKey, own, true}, {kPublicKey, sample, false}, {kSamplePublicKey, own, false}};
    for (const auto& [gameKey, serverKey, canLogIn] : cases) {
        MsgSetServerKey(gameKey);
        QmServers servers({WriteAccounts(), serverKey});
        Start(servers);
        EXPECT_EQ(LogIn() == 0, canLogIn) << int(gameKey[0]) << ' ' << serverKey;
        Stop();
    }
}

TEST_F(GcLogin, ReportsAGameServerThatRefusesOrFallsSilent) {
    struct Case {
        const char* setting;
        uint32_t result;
    };
    for (auto [setting, result] : {Case{"Game.fault=refuse", 33}, Case{"Game.fault=silent", kGcCancelled}}) {
        QmServers servers({WriteAccounts(), setting});
        Start(servers);
        ASSERT_EQ(LogIn(), 0u);
        GcGameServerTicketAgain();
        auto ticket = Await<GcTicket>(GcPosted::kTicket);
        GcGameConnectRequest({.connectionValue = ticket.connectionValue, .address = ticket.address, .key = ticket.key});
        if (result == kGcCancelled) {
            servers.WaitFor("game");
            GcCancelPending(GcRequest::kGameConnection);
        }
        EXPECT_EQ(Await<GcGameConnection>(GcPosted::kGameConnected).result, result);
        Stop();
    }

    auto servers = std::make_unique<QmServers>(std::vector{WriteAccounts()});
    Start(*servers);
    ASSERT_EQ(LogIn(), 0u);
    GcGameServerTicketAgain();
    ASSERT_EQ(Enter(), 0u);
    servers.reset();
    EXPECT_EQ(Await<uint32_t>(GcPosted::kGameLost), kGcConnectionLost);
    WaitUntil([] { return !GcGetGameConn(); });
}

// On the way into a map, the player can't do anything. So the client has to notice that the server is silent.
TEST_F(GcLogin, AGameServerThatFallsSilentIsLost) {
    auto connect = [&](const QmServers& servers) {
        Start(servers);
        EXPECT_EQ(LogIn(), 0u);
        GcGameServerTicketAgain();
    };
    const QmServers mute({WriteAccounts(), "Game.fault=mute"});
    connect(mute);
    ASSERT_EQ(Enter(), 0u);
    LetPass(600);  // after a long pause of the game itself, messages from the server may still be waiting
    GcGameSetTimeoutEnabled(false);  // the client does this while it fetches files
    LetPass(1200);
    GcGameServerTicketAgain();
    EXPECT_EQ(Await<GcTicket>(GcPosted::kTicket).result, 0u);
    GcGameSetTimeoutEnabled(true);
    LetPatienceEnd();
    EXPECT_EQ(Await<uint32_t>(GcPosted::kGameLost), kGcConnectionLost);
    Stop();

    const QmServers silent({WriteAccounts(), "Game.fault=silent"});
    connect(silent);
    const auto ticket = Await<GcTicket>(GcPosted::kTicket);
    GcGameConnectRequest({.connectionValue = ticket.connectionValue, .address = ticket.address, .key = ticket.key});
    ASSERT_TRUE(WaitUntil([] { return GcGetGameConn(); }));
    LetPatienceEnd();
    EXPECT_EQ(Await<GcGameConnection>(GcPosted::kGameConnected).result, kGcConnectionLost);
}

// The files for a map may arrive after the connection to its server was lost.
TEST_F(GcLogin, ALostServerIsNotAwaited) {
    const QmServers servers({WriteAccounts()});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    GcGameServerTicketAgain();
    const auto ticket = Await<GcTicket>(GcPosted::kTicket);
    GcGameSetTimeoutEnabled(true);
    LetPass(61);
    GcGameConnectRequest({.connectionValue = ticket.connectionValue, .address = ticket.address, .key = ticket.key});
    LetPass(122);
    EXPECT_EQ(Await<GcGameConnection>(GcPosted::kGameConnected).result, 0u);
}

}  // namespace
