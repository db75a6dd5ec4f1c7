#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcCharacter.h"
#include "Net/Client/GcFriend.h"
#include "Net/Client/GcMotd.h"
#include "Net/Client/GcTransaction.h"
#include "test/Net/Client/GcClient.h"

namespace {

class GcAccount : public GcClient {};

std::string ToString(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }
std::span<const uint8_t> ToBytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

TEST(GcFeatures, AreInOrderAndMayBeNone) {
    EXPECT_TRUE(GcReadFeatures({}).empty());
    const uint8_t pairs[] = {9, 0, 1, 0, 2, 0, 7, 0};
    const std::vector<GcFeature> features = GcReadFeatures(pairs);
    ASSERT_EQ(features.size(), 2u);
    EXPECT_EQ(features[0].key, 2);
    EXPECT_EQ(features[0].value, 7);
}

TEST_F(GcAccount, ALoginReplacesThePreviousOne) {
    QmServers servers({WriteAccounts()});
    Start(servers);
    Await<uint32_t>(GcPosted::kLoginServerKnown);
    GcLoginStart({.account = u"PlayerOne", .password = u"abc"});
    GcLoginStart({.account = u"PlayerOne", .password = u"abc"});
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, kGcCancelled);
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, 0u);
}

TEST_F(GcAccount, LogsInAgainWithTheNewPassword) {
    QmServers servers({WriteAccounts()});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    GcChangePassword(u"wrong", u"new");
    EXPECT_NE(Await<GcPasswordResult>(GcPosted::kPassword).result, 0u);
    GcChangePassword(u"abc", u"new");
    EXPECT_EQ(Await<GcPasswordResult>(GcPosted::kPassword).result, 0u);
    GcLoginStart({});
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, 0u);
}

// Some servers ask for the name of a character, too.
TEST_F(GcAccount, LogsInAgainWithTheNameOfACharacterThatIsStillThere) {
    QmServers servers({WriteAccounts()});
    Start(servers);
    GcLoginStart({.account = u"PlayerOne", .password = u"abc", .typedCharacter = u"bero lys"});
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, 0u);
    for (const char16_t* name : {u"bero lys", u"Ana Lys"}) {
        GcLoginStart({});
        EXPECT_EQ(std::u16string(Await<GcLoginResult>(GcPosted::kLogin).typedCharacter), name);
        GcDeleteCharacter(u"Bero Lys");
        Await<GcDeleteResult>(GcPosted::kCharacterDeleted);
    }
}

// As when a player in the game has lost the login server, and it still fails when the client logs in again.
TEST_F(GcAccount, TheCharacterPlaysOnWhenARepeatedLoginFails) {
    QmServers servers({WriteAccounts()});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    GcCharacterInfo bero;
    ASSERT_TRUE(GcFindCharacter(u"Bero Lys", bero));
    GcGameServerTicket({.mapId = 2, .character = bero.name, .characterId = bero.id});
    const auto ticket = Await<GcTicket>(GcPosted::kTicket);
    GcLoginStart({});
    GcCancelPending(GcRequest::kLogin);
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, kGcCancelled);
    GcGameConnectRequest({.connectionValue = ticket.connectionValue,
                          .mapId = ticket.mapId,
                          .address = ticket.address,
                          .key = ticket.key});
    EXPECT_EQ(Await<GcGameConnection>(GcPosted::kGameConnected).result, 0u) << "the server needs the character's id";

    GcLoginStart({});
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, 0u);
    GcLoginStart({});
    GcLoginStart({});  // replaces the login before it, which has been sent already
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, kGcCancelled);
    EXPECT_EQ(std::u16string(Await<GcLoginResult>(GcPosted::kLogin).character), u"Bero Lys");
}

// The friends' window offers to log in again when a notice says that the player isn't logged in.
TEST_F(GcAccount, ALoginThatFailsIsReportedOnce) {
    constexpr uint32_t kFull = 8, kWrongPassword = 11, kLoggedOutElsewhere = 14, kEndMarker = 99;
    struct Case {
        const char* setting;
        const char16_t* password;
        uint32_t result;
    };
    for (const auto& [setting, password, result] :
         {Case{"Login.refusal=8", u"abc", kFull}, Case{"Login.refusal=14", u"abc", kLoggedOutElsewhere},
          Case{"Login.fault=", u"ABC", kWrongPassword}, Case{"Login.fault=cut", u"abc", kGcConnectionLost},
          Case{"Login.fault=", u"abc", kGcCancelled}}) {
        SCOPED_TRACE(result);
        QmServers servers({WriteAccounts(), setting});
        Start(servers);
        Await<uint32_t>(GcPosted::kLoginServerKnown);
        GcGetAccount().character = u"Bero Lys";  // plays on while the login is repeated
        GcLoginStart({.account = u"PlayerOne", .password = password});
        if (result == kGcCancelled) GcCancelPending(GcRequest::kLogin);
        EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, result);
        GcPostEvent(GcPosted::kLoginState, kEndMarker);
        EXPECT_EQ(Await<uint32_t>(GcPosted::kLoginState), 0u);
        EXPECT_EQ(Await<uint32_t>(GcPosted::kLoginState), kEndMarker);
        EXPECT_FALSE(GcIsLoggedIn());
        EXPECT_EQ(std::u16string(GcGetAccount().character), u"Bero Lys");
        Stop();
    }
}

TEST_F(GcAccount, OnlyAnUnconfirmedAccountGetsItsNewNameAtOnce) {
    for (bool isUnconfirmed : {true, false}) {  // the server sends a status only for unconfirmed accounts
        const std::string accounts = WriteAccounts();
        if (isUnconfirmed)
            std::ofstream(accounts.substr(accounts.find('=') + 1), std::ios::app)
                << "[Account playerone]\nunconfirmed = 1\n";
        QmServers servers({accounts});
        Start(servers);
        ASSERT_EQ(LogIn(), 0u);
        GcChangeAccountName(u"Other", u"abc");
        GcCancelPending(GcRequest::kChangeAccountName);  // the player doesn't want to wait, but then tries again
        EXPECT_EQ(Await<GcAccountNameResult>(GcPosted::kAccountName).result, kGcCancelled);
        GcChangeAccountName(u"Other", u"abc");
        EXPECT_EQ(Await<GcAccountNameResult>(GcPosted::kAccountName).result, 0u);
        GcLoginStart({});
        auto login = Await<GcLoginResult>(GcPosted::kLogin);
        EXPECT_EQ(login.result, 0u);
        EXPECT_EQ(std::u16string(login.account), isUnconfirmed ? u"other" : u"playerone");
        Stop();
    }
}

TEST_F(GcAccount, CantTakeTheNameOfAnother) {
    constexpr uint32_t kAccountExists = 22;
    const std::string accounts = WriteAccounts();
    std::ofstream(accounts.substr(accounts.find('=') + 1), std::ios::app) << "[Account newcomer]\nunconfirmed = 1\n";
    QmServers servers({accounts});
    Start(servers);
    ASSERT_EQ(LogIn(u"newcomer"), 0u);
    GcChangeAccountName(u"PlayerOne", u"abc");
    EXPECT_EQ(Await<GcAccountNameResult>(GcPosted::kAccountName).result, kAccountExists);
}

TEST_F(GcAccount, HasToLogInAgainIfItHasExpired) {
    constexpr uint32_t kExpired = 14;
    const std::string accounts = WriteAccounts();
    std::ofstream(accounts.substr(accounts.find('=') + 1), std::ios::app) << "[Account playerone]\nexpires = 1\n";
    QmServers servers({accounts});
    Start(servers);
    for (uint32_t result : {kExpired, 0u}) {
        ASSERT_EQ(LogIn(), 0u);
        GcSelectCharacter(u"Bero Lys");
        EXPECT_EQ(Await<GcSelectResult>(GcPosted::kCharacterSelected).result, result);
        GcGameServerTicketAgain();
        EXPECT_EQ(Await<GcTicket>(GcPosted::kTicket).result, result) << "the current character needn't be chosen again";
    }
}

// Otherwise it would share its bags with the next character who gets its name.
TEST_F(GcAccount, ADeletedCharacterLeavesTheGame) {
    constexpr uint32_t kAccountIsUsedElsewhere = 35;
    const QmServers servers({WriteAccounts()});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    GcCharacterInfo ana;
    GcGetCharacterInfo(0, ana);
    GcGameServerTicket({.mapId = 2, .character = u"Ana Lys", .characterId = ana.id});
    ASSERT_EQ(Enter(), 0u);
    GcDeleteCharacter(u"Ana Lys");  // as if on another computer
    EXPECT_EQ(Await<uint32_t>(GcPosted::kGameLost), kAccountIsUsedElsewhere);
}

TEST_F(GcAccount, LimitsTheNumberOfItsCharacters) {
    constexpr uint32_t kMost = 4096;
    const std::string accounts = WriteAccounts();
    std::ofstream file(accounts.substr(accounts.find('=') + 1), std::ios::app);
    file << "[Account crowd]\npassword = abc\ncharacters = A";
    for (uint32_t i = 0; i <= kMost; ++i) file << ", A" << i;
    file.close();
    QmServers servers({accounts});
    Start(servers);
    ASSERT_EQ(LogIn(u"crowd"), 0u);
    GcCharacterInfo info;
    EXPECT_TRUE(GcGetCharacterInfo(kMost - 1, info));
    EXPECT_FALSE(GcGetCharacterInfo(kMost, info));
}

// The preferences are kept even if they are sent at the last moment of a busy connection.
TEST_F(GcAccount, KeepsThePreferences) {
    QmServers servers({WriteAccounts(), "Login.omit=22"});
    Start(servers);
    EXPECT_FALSE(GcUploadPreferences({}));
    ASSERT_EQ(LogIn(u"newcomer"), 0u);
    EXPECT_EQ(GcGetPreferences().size(), 0u);

    std::string preferences(1024, 'p');
    for (int i = 0; i < 15; ++i) {
        GcSetPlayerStatus(1);
        GcFlushSends();
    }
    EXPECT_TRUE(GcUploadPreferences(ToBytes(preferences)));
    GcNetworkShutdown();
    m_isStarted = false;
    servers.WaitFor("gone");

    QmServers later({"Accounts.file=" + (s_player->folder / "accounts.ini").string()});
    Start(later);
    ASSERT_EQ(LogIn(u"newcomer"), 0u);
    EXPECT_EQ(ToString(GcGetPreferences()), preferences);
}

// As when the player logs out from a map, and later closes the window: one upload waits for the answer to another.
TEST_F(GcAccount, KeepsBothUploadsOfTheLastMoment) {
    QmServers servers({WriteAccounts()});
    GcCharacterInfo info;
    auto logIn = [&] {
        Start(servers);
        EXPECT_EQ(LogIn(), 0u);
        EXPECT_TRUE(GcFindCharacter(u"Ana Lys", info));
    };
    logIn();
    GcUpdateCharacterData(info.name, info.id, ToBytes("old looks"));
    GcUploadPreferences(ToBytes("preferences"));
    GcLogout();
    Stop();
    logIn();
    EXPECT_EQ(ToString(GcGetPreferences()), "preferences");
    GcUploadPreferences(ToBytes("others"));
    GcUpdateCharacterData(info.name, info.id, ToBytes("new looks"));
    GcNetworkShutdown();
    m_isStarted = false;
    logIn();
    EXPECT_EQ(ToString(std::span(info.summary).first(info.summarySize)), "new looks");
}

// Without a login, the server refuses the summary, which says where the character begins the next game.
TEST_F(GcAccount, KeepsASummaryThatChangesWithoutALogin) {
    QmServers servers({WriteAccounts()});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    GcCharacterInfo ana;
    auto summary = [&] {
        EXPECT_TRUE(GcFindCharacter(u"Ana Lys", ana));
        return ToString(std::span(ana.summary).first(ana.summarySize));
    };
    auto change = [&](const char* latest) {
        GcUpdateCharacterData(ana.name, ana.id, ToBytes(latest));
        EXPECT_EQ(summary(), latest);
    };
    auto expectResult = [](bool isStored) {
        EXPECT_EQ(Await<GcCharacterDataResult>(GcPosted::kCharacterData).result == 0, isStored);
    };
    summary();  // fills `ana`

    // The answer to an earlier upload doesn't bring back its summary.
    constexpr const char* kWay[] = {"at home", "in the next town", "at home"};
    for (const char* place : kWay) change(place);
    for (size_t i = 0; i < std::size(kWay); ++i) {
        expectResult(true);
        EXPECT_EQ(summary(), "at home");
    }

    GcAuthDrop();
    change("after a lost login");
    expectResult(false);
    GcLogout();
    ASSERT_EQ(LogIn(), 0u);
    EXPECT_EQ(summary(), "after a lost login");
    expectResult(true);

    GcAuthDrop();
    change("outdated");
    expectResult(false);
    GcGetAccount().changedSummaries[0].stored = {1};  // as if the character had played on another computer since
    ASSERT_EQ(LogIn(), 0u);
    EXPECT_EQ(summary(), "after a lost login");
}

// Without a login, the server refuses the preferences. They are stored once the same account has logged in again.
TEST_F(GcAccount, KeepsPreferencesThatChangeWithoutALogin) {
    QmServers servers({WriteAccounts()});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    auto change = [](const char* preferences) {
        EXPECT_TRUE(GcUploadPreferences(ToBytes(preferences)));
        EXPECT_NE(Await<GcResult>(GcPosted::kPreferences).result, 0u);
    };
    GcAuthDrop();
    EXPECT_NE(LogIn(u"PlayerOne", u"wrong"), 0u);
    change("after a failed login");
    GcLoginStart({});
    EXPECT_EQ(Await<GcResult>(GcPosted::kPreferences).result, 0u);

    auto changeAndLogOut = [&](const char* preferences) {
        GcAuthDrop();
        change(preferences);
        GcLogout();
        EXPECT_FALSE(GcUploadPreferences({}));
    };
    changeAndLogOut("before a logout");
    ASSERT_EQ(LogIn(), 0u);
    EXPECT_EQ(Await<GcResult>(GcPosted::kPreferences).result, 0u);

    changeAndLogOut("outdated");
    GcGetAccount().storedPreferences = {1};  // as if another computer had stored what the server has now
    ASSERT_EQ(LogIn(), 0u);
    EXPECT_EQ(ToString(GcGetPreferences()), "before a logout");

    changeAndLogOut("another account's");
    GcGetAccount().storedPreferences.clear();  // as the newcomer's
    ASSERT_EQ(LogIn(u"newcomer"), 0u);
    EXPECT_EQ(ToString(GcGetPreferences()), "");
}

TEST_F(GcAccount, TakesTheMessageOfTheDayOnceAndWhole) {
    const std::string message = "text = \"Two\nlines\"\n" + std::string(10000, 'm');
    std::ofstream(s_player->folder / "motd") << message;
    QmServers servers({"Login.motd=" + (s_player->folder / "motd").string()});
    for (int time = 0; time < 2; ++time) {
        Start(servers);
        Await<std::monostate>(GcPosted::kMotdChanged);
        EXPECT_EQ(s_player->Read(10), message);
        Stop();
    }
    Start(servers);
    GcMotd endless;
    std::vector<uint8_t> piece(4096);
    for (int i = 0; i < 20; ++i) endless.AddOrFinish(piece);
    endless.AddOrFinish({});
    EXPECT_EQ(s_player->Read(10), message);
}

TEST_F(GcAccount, ChangesItsCharacters) {
    constexpr uint32_t kRenames = 89;
    QmServers servers({WriteAccounts("renames = 2\n")});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    const char16_t* name = u"Ana Lys";
    for (const char16_t* next : {u"Eva Lys", u"Ana Lys", u"Eva Lys"}) {
        GcRenameCharacter(std::exchange(name, next), next);
        EXPECT_EQ(Await<GcRenameResult>(GcPosted::kCharacterRenamed).result, 0u);
    }
    GcDeleteCharacter(u"Ana Lys");
    EXPECT_NE(Await<GcDeleteResult>(GcPosted::kCharacterDeleted).result, 0u) << "this was Eva's name";
    GcSelectCharacter(u"Bero Lys");
    for (int time = 0; time < 2; ++time) {  // again, as if the player had cancelled the first request
        GcDeleteCharacter(u"Bero Lys");
        EXPECT_EQ(Await<GcDeleteResult>(GcPosted::kCharacterDeleted).result, 0u);
    }
    GcCharacterInfo info;
    GcGetCharacterInfo(0, info);
    EXPECT_EQ(std::u16string(info.name), u"Eva Lys");
    GcGetCharacterInfo(1, info);
    EXPECT_EQ(info.status, kGcCharacterDeleted);
    // The player doesn't want to wait, but then corrects the name, and tries again.
    for (const auto& [next, result] :
         {std::pair(u"Bro Lys", uint32_t(kGcCancelled)), {u"Bero Lys", kGcCancelled}, {u"Bero Lys", 0}}) {
        GcPaidRenameCharacter(u"Eva Lys", next);
        if (result) GcCancelPending(GcRequest::kRenameCharacter);
        EXPECT_EQ(Await<GcRenameResult>(GcPosted::kCharacterPaidRename).result, result);
    }
    Stop();
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    EXPECT_TRUE(GcFindCharacter(u"Bero Lys", info));
    EXPECT_FALSE(GcGetCharacterInfo(1, info));
    EXPECT_EQ(GcGetAccountFeature(kRenames), 1u) << "one name costs only one of the paid changes";
}

TEST_F(GcAccount, RemembersFriends) {
    QmServers servers({WriteAccounts()});
    Start(servers);
    ASSERT_EQ(LogIn(), 0u);
    constexpr uint32_t kNobodyHasThisName = 91;
    GcFriendRequestPair(1, u"Bera", u"Bera Lys");
    EXPECT_EQ(Await<GcFriendResult>(GcPosted::kFriend).result, kNobodyHasThisName);
    GcFriendRequestPair(1, u"Bero", u"Bero Lys");
    EXPECT_EQ(Await<GcFriendResult>(GcPosted::kFriend).result, 0u);
    GcFriendRequest(0, u"Dora");
    EXPECT_EQ(Await<GcFriendResult>(GcPosted::kFriend).result, 0u);
    GcLoginStart({});
    EXPECT_EQ(std::u16string(Await<GcFriendResult>(GcPosted::kFriend).account), u"Bero Lys");
}

}  // namespace
