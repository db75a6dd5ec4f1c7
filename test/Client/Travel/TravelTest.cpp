// Travels with the real client between the stand-in servers' maps, over the network.

#include "Client/Account/Friend.h"
#include "Client/Agent/Agent.h"
#include "Client/Char/CharAgent.h"
#include "Client/Chat/Chat.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCliContext.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcCharacter.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Msg/MsgChannel.h"
#include "test/Client/Heard.h"
#include "test/Const/SampleTables.h"
#include "test/Net/Client/GcClient.h"

namespace {

constexpr uint32_t kTown = 55, kField = 2;

class Travel : public GcClient {
protected:
    Travel() {
        MsCliStart();
        m_listener.Listen(kMsMapLoad, [this](const MsMapLoad& load, bool& isLoaded) {
            AgRemoveAllAgents(true);
            AgSetWorldBounds({-9000, -9000, 9000, 9000});
            m_place = load.place;
            isLoaded = m_canLoad;
            ++m_loads;
        });
    }
    ~Travel() override { MsCliStop(); }

    void Begin(std::vector<std::string> settings = {}, const char* accountSettings = "") {
        settings.insert(settings.end(), {WriteAccounts(accountSettings), "Game.firstMap=55", "Map 55.file=5",
                                         "Map 2.file=6", "Map 2.field=1"});
        Stop();
        Start(m_servers.emplace(settings));
        ASSERT_EQ(LogIn(), 0u);
        GcCharacterInfo character;
        ASSERT_TRUE(GcGetCharacterInfo(0, character));
        m_key = character.id;
        MsCliSetCharacterKey(m_key);
        MsCliSetCharacterName(character.name);
    }
    uint32_t Result() {
        const size_t before = m_ended.records.size();
        EXPECT_TRUE(WaitUntil([&] { return m_ended.records.size() > before; }));
        return m_ended.records.back().result;
    }
    void ExpectToArriveIn(uint32_t map) {
        ASSERT_EQ(Result(), 0u);
        ASSERT_TRUE(WaitUntil([] { return MsCliVisit().travel.keepsRecord && ItCliInventoryExists(); }));
        EXPECT_EQ(MsCliGetMapId(), map);
        EXPECT_EQ(std::u16string(MsCliGetCharacterName()), u"Ana Lys");
        EXPECT_FALSE(MsCliIsTravelPending());
    }
    void GoTo(uint32_t map) { MsCliRedirect(MsCliRequestKindForMap(map, map == kField), map); }
    static void Say(const char16_t* line) {
        GameMsgSend<MsgTable::SendTable<MsgTable::S<103, MsgTable::Str<138>, MsgTable::Id>>, 103>(line, 0u);
    }

    SampleTables m_tables;
    std::optional<QmServers> m_servers;
    NoticeListener m_listener;
    Heard<MsTravelEnded> m_ended{kMsTravelEnded};
    GcId m_key;
    MapPoint m_place;
    bool m_canLoad = true;
    uint32_t m_loads = 0;
};

TEST_F(Travel, LeadsFromTownIntoTheFieldWithAllBelongings) {
    Begin();
    MsCliRedirect(0, 0);
    ExpectToArriveIn(kTown);
    EXPECT_FALSE(MsCliReconnectRecordMatches(m_key));
    const std::vector<uint32_t> pack = ItCliInventoryBagQuery(0);
    const uint32_t bow = pack[1], iron = pack[4];
    ItCliItemMoveQuantity(iron, 10, 0, 19);
    ItCliItemMove(bow, kBagEquipment, kEquipMainHand);
    ASSERT_TRUE(WaitUntil([&] { return ItCliItemGetEquipSlot(bow) == kEquipMainHand; }));

    Say(u"/travel 2");
    ExpectToArriveIn(kField);
    EXPECT_EQ(ItCliInventoryGetWeaponSetItems(0)[0], bow);
    EXPECT_EQ(std::pair(ItCliItemGetQuantity(iron), ItCliItemGetQuantity(ItCliInventoryBagQuery(0)[19])),
              std::pair(15u, 10u));
    EXPECT_EQ(CountLogged(u"breaks a rule"), 0u);
}

TEST_F(Travel, TheServersSaveWhatPlayersHaveWhenTheComputerShutsDown) {
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    const uint32_t iron = ItCliInventoryBagQuery(0)[4];
    ItCliItemMoveQuantity(iron, 10, 0, 19);
    ASSERT_TRUE(WaitUntil([&] { return ItCliItemGetQuantity(iron) == 15; }));
    EXPECT_TRUE(m_servers->End());
    std::ifstream file(s_player->folder / "accounts.ini");
    std::string saved(std::istreambuf_iterator<char>(file), {});
    std::erase(saved, '\0');  // the text is in UTF-16
    EXPECT_NE(saved.find("iron 2 4 15 "), saved.npos);
}

TEST_F(Travel, TheCharactersPreferencesAreSavedBeforeItLeaves) {
    static uint32_t s_saves;  // how often the client has saved the preferences while it still had the character
    PrefSetCallbacks({.setKeyBindings = {},
                      .saveAccount = {},
                      .saveCharacter = [](std::span<const uint8_t>) { s_saves += CharAgentOwn() != nullptr; },
                      .getHomeRegion = {}});
    auto change = [] { PrefSetFlag(11, !PrefGetFlag(11)); };
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    ASSERT_TRUE(WaitUntil([] { return CharAgentOwn() != nullptr; }));
    change();
    GoTo(kField);
    ExpectToArriveIn(kField);
    EXPECT_EQ(s_saves, 1u);
    ASSERT_TRUE(WaitUntil([] { return CharAgentOwn() != nullptr; }));
    change();
    MsCliCancelConnect();
    EXPECT_EQ(s_saves, 2u);
}

TEST_F(Travel, ARestartedClientFindsItsWayBackIntoTheField) {
    Begin();
    GoTo(kField);
    ExpectToArriveIn(kField);
    const std::vector<uint8_t> record = FileLoad(FileIdToName(11));
    GcGameDisconnect();
    ASSERT_TRUE(WaitUntil([] { return !MsCliHasJoinedGame(); }));
    EXPECT_FALSE(MsCliReconnect());

    FileSave(FileIdToName(11), record.data(), uint32_t(record.size()));
    GcGetAccount().characterId = {};
    MsCliSetCharacterKey({});
    ASSERT_TRUE(MsCliReconnect());
    ExpectToArriveIn(kField);
    EXPECT_TRUE(MsCliReconnectRecordMatches(m_key));
}

TEST_F(Travel, TheWayBackStaysOpenUntilTheClientHasArrived) {
    Begin({}, "unconfirmed = 1\n");
    GoTo(kField);
    ExpectToArriveIn(kField);
    const std::vector<uint8_t> record = FileLoad(FileIdToName(11));
    for (int attempt = 0; attempt < 2; ++attempt) {
        GcGameDisconnect();
        ASSERT_TRUE(WaitUntil([] { return !MsCliHasJoinedGame(); }));
        if (attempt == 1) {  // until a player's address is confirmed, the login lets the player change it
            GcChangeAccountName(u"Other", u"abc");
            EXPECT_EQ(Await<GcAccountNameResult>(GcPosted::kAccountName).result, 0u);
        }
        FileSave(FileIdToName(11), record.data(), uint32_t(record.size()));
        ASSERT_TRUE(MsCliReconnect());
        EXPECT_EQ(Result(), 0u) << attempt;
    }
}

// An interruption of the network ends both connections. If only the login is lost, another computer may have logged in.
TEST_F(Travel, OnlyTheWayBackRepeatsALostLogin) {
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    GcAuthDrop();
    Say(u"/travel 2");  // needs no ticket from the login server
    ExpectToArriveIn(kField);
    GcReadAddress();  // waits for a login before it
    Await<GcAddressResult>(GcPosted::kAddress);
    EXPECT_FALSE(GcAuthLoggedIn());

    GcSetCurrentRegion(kGcAnyRegion);
    const std::vector<uint8_t> record = FileLoad(FileIdToName(11));
    GcGameDisconnect();
    ASSERT_TRUE(WaitUntil([] { return !MsCliHasJoinedGame(); }));
    FileSave(FileIdToName(11), record.data(), uint32_t(record.size()));
    ASSERT_TRUE(MsCliReconnect());
    ExpectToArriveIn(kField);
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, 0u);
    EXPECT_EQ(GcGetCurrentRegion(), kGcAnyRegion) << "the login takes nobody home";
}

TEST_F(Travel, APlayerWhoAppearsOfflineStaysSoWhenTheLoginIsRepeated) {
    FriendApiStart();
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    // The guild's list shows what the servers tell others.
    auto shown = [] {
        for (uint32_t cursor = 0; const GuildClient::Member* member = GuCliNextMember(cursor);)
            if (member->name == u"Ana Lys") return int(member->onlineState);
        return -1;
    };
    ASSERT_TRUE(WaitUntil([&] { return shown() == 1; }));
    FriendSetStatus(FriendStatus::kOffline);
    ASSERT_TRUE(WaitUntil([&] { return shown() == 0; }));
    GcAuthDrop();
    GcLoginStart({});
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, 0u);
    for (int i = 0; i < 500; ++i) {  // time for the servers to tell the guild of a change
        GcFlushSends();
        Step();
    }
    EXPECT_EQ(shown(), 0);
    FriendApiStop();
}

TEST_F(Travel, GoesOnWhenAWhisperNeedsANewLogin) {
    auto needLogin = [] {
        constexpr uint32_t kLogInAgain = 123;
        GcNotifyChatResult(kLogInAgain, 0, u"", u"");
    };
    CtChatLogCreate();
    Begin();
    GoTo(kTown);
    needLogin();
    ExpectToArriveIn(kTown);
    Say(u"/travel 2");  // needs no ticket from the login server
    ASSERT_TRUE(WaitUntil(MsCliIsTravelPending));
    needLogin();
    ExpectToArriveIn(kField);
    CtChatLogDestroy();
}

TEST_F(Travel, AWhisperAfterALostLoginRepeatsIt) {
    CtChatLogCreate();
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    m_servers->SkipLog();
    GcAuthDrop();
    ASSERT_TRUE(WaitUntil([&] { return m_servers->SkipLog("gone"); }));
    Say(u"\"Bero Lys,hello");
    EXPECT_TRUE(WaitUntil(GcAuthLoggedIn));
    CtChatLogDestroy();
}

// Other game servers send whispers back to the client, which passes them on to the login server.
TEST_F(Travel, AWhisperThatComesBackRepeatsALostLogin) {
    CtChatLogCreate();
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    CommCliReset();
    CommCliSendText(u"\"Bero Lys,hello", 0);
    Await<GcChatResult>(GcPosted::kChatResult);
    ASSERT_TRUE(WaitUntil([] {
        if (GcLoginStatus() == 0) GcAuthDrop();  // the guild's messages may have made the client connect again
        return GcLoginStatus() > 0;
    }));
    constexpr uint32_t kLineForLoginServer[] = {263, 0};
    MsgChannelOpen(kGameChannel)->receives[263].handler(reinterpret_cast<const uint8_t*>(kLineForLoginServer), 0);
    EXPECT_TRUE(WaitUntil(GcAuthLoggedIn));
    CtChatLogDestroy();
}

// The hanging server keeps its connection open. If the client didn't give up, the world would stand still for ever.
TEST_F(Travel, ThePlayerCanReturnAfterAServerHasHung) {
    Begin();
    GoTo(kField);
    ExpectToArriveIn(kField);
    Heard lost(kMsGameLost);
    m_servers->Hang();
    constexpr uint32_t kPatience = 61;
    // Each try skips more time, because a message that was already on its way makes the client wait longer.
    uint32_t seconds = 0;
    ASSERT_TRUE(WaitUntil([&] {
        seconds += kPatience;
        LetPass(seconds);
        return !MsCliHasJoinedGame();
    }));
    EXPECT_EQ(lost.records, std::vector<uint32_t>{kGcConnectionLost});
    EXPECT_TRUE(MsCliReconnectRecordMatches(m_key));
}

TEST_F(Travel, WhoLeftTheGameInTheHallReturnsThere) {
    constexpr uint32_t kHall = 4;
    Begin({"Game.hall=4", "Map 4.file=5"});
    MsCliRequestTravel(kRequestKindHall, {1});
    ExpectToArriveIn(kHall);
}

TEST_F(Travel, ThePlayerStaysLoggedInWhenALostJourneyIsRetried) {
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    GcGameDisconnect();
    ASSERT_TRUE(WaitUntil([] { return !MsCliHasJoinedGame(); }));
    MsCliRetryRequest();
    EXPECT_TRUE(GcIsLoggedIn());
}

TEST_F(Travel, DoesntBeginIfThePlayerCancelsItWhileTheTicketArrives) {
    Begin();
    Heard connecting(kMsConnecting);
    GoTo(kTown);
    GcPostEvent(GcPosted::kTicket, GcTicket{.mapId = kTown});
    MsCliCancelTravel();
    ASSERT_TRUE(WaitUntil([] { return !MsCliIsTravelPending(); }));
    EXPECT_TRUE(connecting.records.empty());
}

// For example, a player stops watching a match in the moment in which it ends, and its server sends everybody back.
TEST_F(Travel, GoesOnIfATicketForAnotherJourneyArrivesLate) {
    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
    Say(u"/travel 2");
    ASSERT_TRUE(WaitUntil(MsCliIsTravelPending));
    GcPostEvent(GcPosted::kTicket, GcTicket{.mapId = kTown});
    ExpectToArriveIn(kField);
}

// Players who don't like a character's looks delete it, and try again with the same name. The servers may then give the
// new character the deleted one's id.
TEST_F(Travel, ANewCharacterDoesntGetTheSummaryOfADeletedOne) {
    Begin();
    GcCharacterInfo ana;
    auto store = [&](uint8_t summary) {
        GcUpdateCharacterData(u"Ana Lys", m_key, {&summary, 1});
        EXPECT_EQ(Await<GcCharacterDataResult>(GcPosted::kCharacterData).result, 0u);
    };
    auto expectSummary = [&](uint8_t summary) {
        EXPECT_TRUE(GcFindCharacter(u"Ana Lys", ana) && ana.status != kGcCharacterDeleted);
        EXPECT_EQ(ana.summary[0], summary);
    };
    store(1);
    GcDeleteCharacter(u"Ana Lys");
    Await<GcDeleteResult>(GcPosted::kCharacterDeleted);
    Heard<void> ready(kMsCreationReady);
    MsCliRequestReturn(false);
    ASSERT_TRUE(WaitUntil([&] { return ready.count == 1; }));
    Heard created(kMsCharacterCreated);
    MsCliSendCreateName(u"Ana Lys", std::array<uint8_t, 8>{});
    ASSERT_TRUE(WaitUntil([&] { return !created.records.empty(); }));
    EXPECT_EQ(created.records[0].id, m_key);
    store(2);
    expectSummary(2);
    GcLogout();
    ASSERT_EQ(LogIn(), 0u);
    expectSummary(2);
}

TEST_F(Travel, ARenamedCharacterDoesntGetTheGuildRankOfADeletedOne) {
    Begin();
    GcRenameCharacter(u"Ana Lys", u"Finn Harrow");  // the guild begins with a guest of this name, who isn't there
    EXPECT_EQ(Await<GcRenameResult>(GcPosted::kCharacterRenamed).result, 0u);
    GoTo(kTown);
    ASSERT_EQ(Result(), 0u);
    EXPECT_TRUE(WaitUntil([] { return GuCliGetOwnRank() == GuildRank::kLeader; }));
}

// The first message of a server may arrive together with its answer to the request for a connection.
TEST_F(Travel, GoesOnIfTheServerSendsThePlayerElsewhereAtOnce) {
    constexpr uint32_t kFirst = 408, kSentAway = 400;
    Begin();
    // The tables may be changed here, because nothing else reads them before the next connection.
    static auto& s_receives = const_cast<MsgChannel&>(*MsgChannelOpen(kGameChannel)).receives;
    static const auto s_handleFirst = s_receives[kFirst].handler;
    s_receives[kFirst].handler = [](const uint8_t*, UserWord user) {
        s_receives[kFirst].handler = s_handleFirst;
        const uint32_t sentAway[] = {kSentAway, kField};
        return s_receives[kSentAway].handler(reinterpret_cast<const uint8_t*>(sentAway), user);
    };
    GoTo(kTown);
    ExpectToArriveIn(kField);
}

TEST_F(Travel, WorksAgainAfterEachFailure) {
    constexpr uint32_t kNoTicket = 19, kRefused = 33;
    Begin({"Game.fault=refuse"});
    GoTo(kTown);
    EXPECT_EQ(Result(), kRefused);
    EXPECT_FALSE(MsCliIsTravelPending() || MsCliHasJoinedGame());

    Begin();
    GoTo(kTown);
    MsCliCancelTravel();
    ASSERT_TRUE(WaitUntil([] { return !MsCliIsTravelPending(); }));
    EXPECT_EQ(m_ended.records.size(), 1u);

    MsCliSetCharacterKey({1});  // the ticket is for another character
    MsCliRetryRequest();
    EXPECT_EQ(Result(), kNoTicket);

    MsCliSetCharacterKey(m_key);
    m_canLoad = false;
    const uint32_t loads = m_loads;  // the first travel may have loaded the map before it was cancelled
    MsCliRetryRequest();
    ASSERT_TRUE(WaitUntil([&] { return m_loads > loads; }));
    m_canLoad = true;
    GoTo(kField);
    ExpectToArriveIn(kField);

    Heard lost(kMsGameLost);
    m_servers.reset();
    ASSERT_TRUE(WaitUntil([] { return !MsCliHasJoinedGame(); }));
    EXPECT_EQ(lost.records, std::vector<uint32_t>{kGcConnectionLost});
    EXPECT_TRUE(MsCliReconnectRecordMatches(m_key) && !ItCliInventoryExists());
    MsCliReconnect();
    EXPECT_EQ(Result(), kGcUnreachable);
    GoTo(kTown);
    EXPECT_NE(Result(), 0u);

    Begin();
    GoTo(kTown);
    ExpectToArriveIn(kTown);
}

}  // namespace
