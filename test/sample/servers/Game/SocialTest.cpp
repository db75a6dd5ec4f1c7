// The stand-in servers put their messages together by hand. These tests check that the client's game state can read
// them.
#include <gtest/gtest.h>

#include <filesystem>

#include "Base/rtl/Owned.h"
#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Client/Guild/GuCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Client/Party/PyCliSearch.h"
#include "Net/Client/GcGame.h"
#include "View/Cinematic/CiCli.h"
#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Chat.h"
#include "sample/servers/Game/Companions.h"
#include "sample/servers/Game/Guild.h"
#include "sample/servers/Game/Party.h"
#include "sample/servers/Game/Scenes.h"
#include "sample/servers/Game/Travel.h"
#include "sample/servers/Game/Unlocks.h"
#include "test/Base/rtl/TestClock.h"
#include "test/Client/GameWorld.h"
#include "test/Client/LocalGame.h"
#include "test/Client/Notices.h"
#include "test/SampleFolder.h"

namespace {

using namespace GameMessages;

struct Somebody final : Player {
    Somebody(World& world, Account& itsAccount, GameWorld* itsClient = nullptr)
        : client(itsClient), online(world, itsAccount, [this](const Bytes& news) { heard += news.ToString(); }) {
        account = &itsAccount;
        character = account->characters[0];
        map = 55;
        world.players.push_back(this);
        number = uint32_t(world.players.size());
        auto add = [&]<class... Services>() { (services.push_back(std::make_unique<Services>(world, *this)), ...); };
        add.operator()<Travel, Unlocks, Guild, Party, Companions, Chat, Scenes>();
        Enter(world);
    }
    void Tell(const Bytes& message) override { EXPECT_TRUE(!client || client->Tell(message)); }
    void Answer(const Bytes& message) override { Tell(message); }
    void Say(const std::u16string& line) { PassToAllServices({kSay, {{.text = line}}}); }

    GameWorld* client;
    std::string heard;  // the messages that the login server has sent
    OnlineAccount online;
};

class Social : public testing::Test {
protected:
    Social() {
        ProfileSetString(settings, u"Game", u"scenes", (SampleFolder() / "scenes").u16string().c_str());
        ProfileSetString(settings, u"Game", u"hall", u"4");
        ProfileSetString(settings, u"Accounts", u"file", (SampleFolder() / "accounts.ini").u16string().c_str());
        world.emplace(settings);
        CiCliRegister();
        GcGameRegister();  // for the results of whispers
        client.emplace();
    }
    Account& AccountOf(const char16_t* character) { return *world->accounts.OwnerOf(character); }

    Owned<HProfile> settings{ProfileCreate()};
    std::optional<World> world;
    std::optional<GameWorld> client;
};

GuildClient::Member InRoster(std::u16string_view name) {
    for (uint32_t cursor = 0; const GuildClient::Member* member = GuCliNextMember(cursor);)
        if (member->name == name) return *member;
    return {};
}

TEST_F(Social, ThePlayerLeadsAGuildAndFormsAParty) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock"), &*client), mira(*world, AccountOf(u"Mira Thorn"));
    EXPECT_TRUE(GuCliIsAvailable() && GuCliIsAllianceLeader());
    EXPECT_EQ(GuCliAllianceGetFaction().points, 18200u + 7400);
    EXPECT_EQ(GuCliGetGuildMap(), 4u) << "the hall in the settings";
    Heard answers(kGuildRequestAnswered);
    ada.Get<Guild>().OnMessage({kPromoteMember, {{.number = 9}, {.text = u"Bo Tallis"}}});
    EXPECT_EQ(InRoster(u"Bo Tallis").rank, GuildRank::kOfficer);
    ada.Get<Guild>().OnMessage({kInviteToGuild, {{.number = 10}, {.text = u"Bo Tallis"}, {.number = 2}}});
    EXPECT_EQ(answers.records, (std::vector<GuildAnswer>{{9, 0}, {10, 15}})) << "members can't be invited";
    ada.Get<Guild>().OnEnter();
    EXPECT_EQ(InRoster(u"Bo Tallis").rank, GuildRank::kOfficer) << "in the next map";

    mira.Say(u"/invite Ada Lovelock");
    EXPECT_EQ(PyCliGetPartyOrBlank(kPartyOwn).players.size(), 2u);
    EXPECT_FALSE(PyCliIsLeader());

    for (std::array<Somebody*, 2> way : {std::array{&mira, &ada}, std::array{&ada, &mira}}) {
        EXPECT_EQ(mira.Get<Party>().PlayersToTakeAlong(), std::vector<Player*>{&ada})
            << "the leader takes the others along";
        for (Somebody* leaving : way) {
            leaving->Get<Party>().OnLeave();
            leaving->hasEntered = false;
        }
        for (Somebody* arriving : way) {
            arriving->hasEntered = true;
            arriving->Get<Party>().OnEnter();
        }
        EXPECT_EQ(PyCliGetPartyOrBlank(kPartyOwn).players.size(), 2u);
        EXPECT_FALSE(PyCliIsLeader());
    }

    mira.Say(u"/leave");
    EXPECT_EQ(PyCliGetPartyOrBlank(kPartyOwn).players.size(), 1u);
    EXPECT_TRUE(PyCliIsLeader());
}

TEST_F(Social, GuildMembersSeeWhatOthersDoInTheGuild) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock"), &*client);
    Somebody mira(*world, AccountOf(u"Mira Thorn"));
    const auto ask = [](const Somebody& player, uint32_t request, const char16_t* name) {
        player.Get<Guild>().OnMessage({request, {{.number = 1}, {.text = name}}});
    };
    EXPECT_EQ(InRoster(u"Mira Thorn").rank, GuildRank::kMember);
    ask(ada, kPromoteMember, u"Mira Thorn");
    EXPECT_EQ(InRoster(u"Mira Thorn").rank, GuildRank::kOfficer);
    const std::u16string english = GuCliGetAnnouncement();
    ada.online.language = OsLanguage::kGerman;
    ada.Get<Guild>().OnEnter();
    EXPECT_NE(GuCliGetAnnouncement(), english);
    ask(mira, kAnnounce, u"To the beach!");
    ada.Get<Guild>().OnEnter();
    EXPECT_EQ(GuCliGetAnnouncement(), u"To the beach!");
    for (uint32_t status : {3, 0}) {
        mira.online.SetStatus(status);
        ada.Get<Guild>().OnTick(0);
        EXPECT_EQ(InRoster(u"Mira Thorn").onlineState, status);
    }
    mira.character.Rename(u"Mira Rose");
    mira.account->characters[0] = mira.character;
    mira.Get<Guild>().OnEnter();
    EXPECT_EQ(InRoster(u"Mira Thorn").rank, GuildRank::kNone);
    EXPECT_EQ(InRoster(u"Mira Rose").rank, GuildRank::kOfficer);
    ask(ada, kTransferLeadership, u"Mira Rose");
    EXPECT_EQ(InRoster(u"Mira Rose").rank, GuildRank::kLeader);
    EXPECT_EQ(GuCliGetOwnRank(), GuildRank::kOfficer);
    ask(mira, kKickMember, u"Ada Lovelock");
    EXPECT_FALSE(GuCliGetOwnGuildIndex());
}

// On a slow line, the requests may have been sent before the players learned of the new leader.
TEST_F(Social, ANewGuildLeaderStaysTheLeader) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock"), &*client), mira(*world, AccountOf(u"Mira Thorn")),
        bram(*world, AccountOf(u"Bram Holt"));
    const auto ask = [](const Somebody& player, uint32_t request, const char16_t* name) {
        player.Get<Guild>().OnMessage({request, {{.number = 1}, {.text = name}}});
    };
    ask(ada, kPromoteMember, u"Bram Holt");
    ask(ada, kTransferLeadership, u"Mira Thorn");
    for (uint32_t request : {kPromoteMember, kKickMember}) ask(bram, request, u"Mira Thorn");
    ask(ada, kTransferLeadership, u"Bram Holt");
    EXPECT_EQ(InRoster(u"Mira Thorn").rank, GuildRank::kLeader);
    EXPECT_EQ(InRoster(u"Bram Holt").rank, GuildRank::kOfficer);
}

TEST_F(Social, TheNextMemberToArriveReplacesADeletedGuildLeader) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock")), mira(*world, AccountOf(u"Mira Thorn"), &*client);
    EXPECT_EQ(GuCliGetOwnRank(), GuildRank::kMember);
    ada.hasEntered = false;
    ada.account->characters.clear();
    mira.Get<Guild>().OnEnter();
    EXPECT_EQ(InRoster(u"Ada Lovelock").rank, GuildRank::kNone);
    EXPECT_EQ(GuCliGetOwnRank(), GuildRank::kLeader);
    EXPECT_EQ(InRoster(u"Mira Thorn").rank, GuildRank::kLeader);
}

TEST_F(Social, ARenamedMemberDoesntGetTheRankOfADeletedNamesake) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock")), mira(*world, AccountOf(u"Mira Thorn")),
        bram(*world, AccountOf(u"Bram Holt"), &*client);
    ada.Get<Guild>().OnMessage({kPromoteMember, {{.number = 1}, {.text = u"Mira Thorn"}}});
    mira.hasEntered = false;
    mira.account->characters.clear();
    bram.account->characters[0].Rename(u"Mira Thorn");
    bram.character = bram.account->characters[0];
    bram.Get<Guild>().OnEnter();
    EXPECT_EQ(GuCliGetOwnRank(), GuildRank::kMember);
}

TEST_F(Social, APlayerWhoFindsAnotherPartyOnTheWayStaysThere) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock")), mira(*world, AccountOf(u"Mira Thorn")),
        bram(*world, AccountOf(u"Bram Holt"));
    mira.Say(u"/invite Ada Lovelock");
    mira.Get<Party>().OnLeave();
    mira.hasEntered = false;
    ada.Get<Party>().OnEnter();
    bram.Say(u"/invite Ada Lovelock");
    mira.hasEntered = true;
    mira.Get<Party>().OnEnter();
    EXPECT_EQ(ada.Get<Party>().MembersInMap(), (std::vector<Player*>{&bram, &ada}));
    ada.Say(u"/leave");
    mira.Get<Party>().OnEnter();
    EXPECT_EQ(ada.Get<Party>().MembersInMap(), std::vector<Player*>{&ada});
}

TEST_F(Social, APlayerWhoLosesTheConnectionComesBackToTheParty) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock")), mira(*world, AccountOf(u"Mira Thorn"));
    mira.Say(u"/invite Ada Lovelock");
    world->tickets[ada.ticket.key] = ada.ticket;  // so that she can reconnect
    ada.Get<Party>().OnLeave();
    ada.hasEntered = false;
    EXPECT_EQ(mira.Get<Party>().MembersInMap(), std::vector<Player*>{&mira});
    ada.ticket = world->tickets[ada.ticket.key];
    ada.hasEntered = true;
    ada.Get<Party>().OnEnter();
    EXPECT_EQ(mira.Get<Party>().MembersInMap(), (std::vector<Player*>{&mira, &ada}));
}

TEST(PartyOfThree, StaysTogetherWhileAMemberWatchesAMatch) {
    constexpr uint32_t kHasLeft = 100294;
    for (const size_t watcher : {0, 1})  // the leader, and another member
        for (const char16_t* command : {u"observe 3", u"observe 55"}) {
            LocalServer server(55);
            std::array party = {&server.Join(u"Ada Lovelock"), &server.Join(u"Mira Thorn"), &server.Join(u"Bram Holt")};
            for (const char16_t* invitation : {u"invite Mira Thorn", u"invite Bram Holt"})
                party[0]->Command(invitation);
            const LocalServer::Guest &bram = *party[2], &waiting = *party[1 - watcher];
            const std::u16string name = party[watcher]->character.name;
            const auto go = [&](const Ticket& ticket) {  // to another map, or back
                std::erase(server.world.players, party[watcher]);
                for (const auto& service : party[watcher]->services) service->OnLeave();
                party[watcher] = &server.Join(name, ticket);
            };

            party[watcher]->Command(command);
            go(server.world.tickets.begin()->second);
            EXPECT_EQ(bram.Get<Party>().MembersInMap(), (std::vector<Player*>{party[1 - watcher], party[2]}));
            Ticket back = party[watcher]->ticket;
            back.map = back.returnMap;
            back.observes = false;
            go(back);
            EXPECT_EQ(bram.Get<Party>().MembersInMap(), std::vector<Player*>(party.begin(), party.end()));
            EXPECT_EQ(waiting.CountTold(Message(kLinePiece).CountedText(EncodeText(kHasLeft, name))), 0);
        }
}

TEST_F(Social, APlayerWhoIsStillOnTheWayCantFormAParty) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock")), mira(*world, AccountOf(u"Mira Thorn"));
    mira.hasEntered = false;
    mira.Say(u"/invite Ada Lovelock");
    mira.PassToAllServices({kInviteToPartyByName, {{.text = u"Ada Lovelock"}}});
    EXPECT_EQ(ada.Get<Party>().MembersInMap(), std::vector<Player*>{&ada});
}

TEST_F(Social, InvitationsAreAnsweredInTheClientsLanguage) {
    constexpr TextId kYouHaveJoined = 100296;
    Somebody ada(*world, AccountOf(u"Ada Lovelock"), &*client), mira(*world, AccountOf(u"Mira Thorn"));
    std::u16string told;
    NoticeListener listener;
    listener.Listen(kChatLine, [&](const ChatLine& line) { told += line.text; });
    mira.Say(u"/invite Ada Lovelock");
    EXPECT_TRUE(told.starts_with(TextEncodeFormat(kYouHaveJoined, {{kStr1, u"Mira Thorn"}})));

    constexpr TextId kIsntHere = 100352, kNobodyHasThisName = 502;
    ProfileSetString(settings, u"Login", u"residents", u"Dora Wren");
    for (const auto& [name, answer] :
         {std::pair(u"Bram Holt", kIsntHere), {u"Dora Wren", kIsntHere}, {u"Nobody At All", kNobodyHasThisName}}) {
        told.clear();
        ada.Say(u"/invite " + std::u16string(name));
        EXPECT_EQ(told, TextEncodeFormat(answer, {{kStr1, name}}));
    }
    told.clear();
    ada.Say(u"/invite Ada Lovelock");
    EXPECT_NE(told, TextEncodeFormat(kIsntHere, {{kStr1, u"Ada Lovelock"}}));
}

TEST_F(Social, ALongLineArrivesWholeAndAMistypedCommandIsntSent) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock"), &*client), mira(*world, AccountOf(u"Mira Thorn"));
    std::vector<std::u16string> lines;
    NoticeListener listener;
    listener.Listen(kChCliNamedLine, [&](const ChCliNamedLine& line) { lines.emplace_back(line.text); });
    mira.Say(u"@" + std::u16string(119, u'['));
    mira.Say(u"/foo");
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(std::ranges::count(lines[0], u'['), 119);
}

TEST_F(Social, FriendsSeeEachOtherAndWhisperUnlessIgnored) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock")), mira(*world, AccountOf(u"Mira Thorn"));
    EXPECT_TRUE(ada.heard.ends_with(Bytes().U16(32).U32(55).U32(0).CountedText(u"Mira Thorn").ToString()));
    for (uint32_t result : {2, 23}) {
        ada.heard = mira.heard = "";
        ada.Say(u"\"Mira Thorn,a,b");
        EXPECT_EQ(ada.heard,
                  Bytes().U16(13).U32(result).U32(0).CountedText(u"Mira Thorn").CountedText(u"a,b").ToString());
        EXPECT_EQ(mira.heard, result == 2
                                  ? Bytes().U16(12).U32(0).CountedText(u"Ada Lovelock").CountedText(u"a,b").ToString()
                                  : "");
        mira.account->friends.push_back({u"Jory Fenn", 2});
    }
    ada.heard = "";
    ada.Say(u"\"Hello!\" he said");
    EXPECT_EQ(ada.heard, Bytes().U16(13).U32(23).U32(0).CountedText(u"Hello!\" he said").CountedText(u"").ToString());
    ada.Say(u"/invite mira thorn");
    EXPECT_EQ(ada.Get<Party>().MembersInMap().size(), 1u) << "players who ignore her can't be invited";
    mira.account->friends.clear();
    ada.heard = mira.heard = "";
    ada.Say(u"\"Mira Thorn");
    EXPECT_EQ(ada.heard + mira.heard, "") << "a name alone says nothing";
    ada.Say(u"/invite mira thorn");
    EXPECT_EQ(ada.Get<Party>().MembersInMap().size(), 2u);

    mira.character.Rename(u"Mira Rose");
    mira.account->characters[0] = mira.character;
    ada.heard = "";
    TellFriendsOfNewMap(*world, mira);
    EXPECT_TRUE(
        ada.heard.starts_with(Bytes().U16(11).U32(1).CountedText(u"Mira Thorn").CountedText(u"Mira Rose").ToString()))
        << "a renamed player stays a friend";

    mira.online.SetStatus(0);
    mira.heard = "";
    ada.Say(u"\"Mira Thorn,a,b");
    EXPECT_EQ(mira.heard, "") << "players who appear offline get no whispers";
}

TEST_F(Social, WhoeverHasLostTheLoginIsToldThatNobodyHearsAWhisper) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock"), &*client);
    std::u16string told;
    NoticeListener listener;
    listener.Listen(kChatLine, [&](const ChatLine& line) { told = line.text; });
    world->onlineAccounts.clear();
    ada.Say(u"\"Mira Thorn,Hello");
    constexpr TextId kTextNobodyHeard = 100270;
    EXPECT_EQ(told, TextEncodeId(kTextNobodyHeard));
}

TEST_F(Social, ALaterLoginEndsTheFirst) {
    std::optional<OnlineAccount> first;
    const auto ignore = [](const Bytes&) {};
    first.emplace(*world, AccountOf(u"Ada Lovelock"), ignore, [&] { first.reset(); });
    const OnlineAccount second(*world, AccountOf(u"Ada Lovelock"), ignore),
        other(*world, AccountOf(u"Mira Thorn"), ignore);
    EXPECT_FALSE(first);
    EXPECT_EQ(world->onlineAccounts,
              (std::vector<OnlineAccount*>{const_cast<OnlineAccount*>(&second), const_cast<OnlineAccount*>(&other)}));
    const Somebody bram(*world, AccountOf(u"Bram Holt"));
    EXPECT_EQ(OnlineAccount(*world, *bram.account, ignore).map, bram.map)
        << "a player who logs in again is still in the map";
}

TEST(GuildOfAll, InvitesFormerMembersAndOtherGuilds) {
    enum Kind : uint32_t { kAsAlly, kAsGuest, kAsMember };
    LocalGame game(55);
    LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    const auto invite = [&](const char16_t* name, Kind kind) {
        mira.told.clear();
        mira.Ask(Message(kInviteToGuild).U32(1).CountedText(name).U8(kind));
        game.Settle();
        for (uint32_t result = 0; result < 100; ++result)
            if (mira.CountTold(Message(kGuildAnswer).U32(1).U8(result))) return result;
        return ~0u;
    };
    const auto find = [] {
        uint32_t cursor = 0;
        const GuildClient::Invitation* invitation = GuCliNextInvitation(cursor);
        while (invitation && invitation->kind != GuildInvitationKind::kMember) invitation = GuCliNextInvitation(cursor);
        return invitation;
    };
    constexpr uint32_t kDone = 0, kNoSuchGuild = 13, kAlreadyMember = 15, kAlreadyGuest = 16, kNotInvited = 17,
                       kNoSuchPlayer = 26;
    EXPECT_EQ(invite(u"Ada Lovelock", kAsMember), kAlreadyMember);
    EXPECT_EQ(invite(u"Nobody At All", kAsMember), kNoSuchPlayer);
    EXPECT_EQ(mira.Get<Bags>().Gold(), 1500u);

    game.Own().Ask(Message(kLeaveGuild).U32(1));
    EXPECT_EQ(invite(u"Ada Lovelock", kAsGuest), kDone);
    ASSERT_TRUE(find());
    GuCliDeclineInvitation(find()->slot, 1);  // the invitation with which she could return
    game.Settle();
    EXPECT_EQ(invite(u"Ada Lovelock", kAsGuest), kAlreadyGuest);
    EXPECT_EQ(invite(u"Ada Lovelock", kAsMember), kDone);
    ASSERT_TRUE(find());
    EXPECT_EQ(find()->inviter, u"Mira Thorn");
    EXPECT_NE(invite(u"Ada Lovelock", kAsMember), kDone) << "she hasn't answered yet";
    GuCliDeclineInvitation(find()->slot, 1);
    game.Settle();
    EXPECT_EQ(invite(u"Ada Lovelock", kAsMember), kDone);
    const Bytes takeBack = Message(kCancelInvitation).U32(2).U8(kAsMember).CountedText(u"Ada Lovelock");
    mira.Ask(takeBack);
    GuCliAcceptInvitation(find()->slot, 1);  // her client doesn't know yet that the invitation is gone
    game.Settle();
    EXPECT_FALSE(GuCliGetOwnGuildIndex());
    EXPECT_EQ(invite(u"Ada Lovelock", kAsMember), kDone);
    GuCliAcceptInvitation(find()->slot, 1);
    game.Settle();
    mira.Ask(takeBack);  // too late
    EXPECT_EQ(mira.CountTold(Message(kGuildAnswer).U32(2).U8(kNotInvited)), 1);
    mira.Ask(Message(kKickMember).U32(3).CountedText(u"Nobody At All"));
    EXPECT_EQ(mira.CountTold(Message(kGuildAnswer).U32(3).U8(kNoSuchPlayer)), 1);
    game.Settle();
    EXPECT_EQ(InRoster(u"Ada Lovelock").inviter, u"Mira Thorn");

    EXPECT_EQ(invite(u"Nobody At All", kAsAlly), kNoSuchGuild);
    EXPECT_EQ(invite(u"Marsh Walkers", kAsAlly), kDone);
    EXPECT_EQ(invite(u"Marsh Walkers", kAsAlly), kAlreadyMember);
    EXPECT_EQ(mira.Get<Bags>().Gold(), 100u);

    game.Own().Ask(Message(kLeaveGuild).U32(1));
    game.Own().character.Rename(u"Zoe Lovelock");
    game.Own().Get<Guild>().OnEnter();
    game.Settle();
    EXPECT_TRUE(find()) << "the way back is open under a new name, too";
}

TEST(GuildOfAll, CountsNoNegativeMinutesWhenTheClockIsSetBack) {
    LocalServer server(55);
    {
        const TestClock later;
        TimeOverrideAdvance(30 * 60'000);
        server.Join(u"Ada Lovelock");  // not logged in: she counts as offline from now on
    }
    const TestClock earlier;
    const Bytes offlineForAMinute = Message(kGuildMember)
                                        .CountedText(u"Ada Lovelock")
                                        .CountedText(u"")
                                        .CountedText(u"Dora Wren")
                                        .CountedText(u"")
                                        .U32(0)
                                        .U32(1);
    EXPECT_TRUE(std::ranges::any_of(server.Join(u"Mira Thorn").told, [&](const Bytes& news) {
        return news.ToString().starts_with(offlineForAMinute.ToString());
    }));
}

TEST_F(Social, TheScenesPlayToTheirEnds) {
    Somebody ada(*world, AccountOf(u"Ada Lovelock"), &*client);
    const std::pair<const char*, Notices> cases[] = {
        {"party-entry",
         {kPartyLockChanged, kPartyEnteringChanged, kPartyStatusLine, kPartyEnteringChanged, kPartyLockChanged,
          kChatLine, ::kPartyRequestFailed}},
        {"party-search",
         {kPartySearchAdded, kPartySearchAdded, kPartySearchOwnChanged, kPartySearchJoinRequestReceived}},
        {"unlocks", {kAccountSkillUnlocked, kAccountHeroUnlocked, kAccountUpgradeUnlocked}},
        {"blackout", {kCinematicQueryGameCamera, kCinematicBegan, kCinematicEnded}},
        {"cinematic",
         {kCinematicQueryGameCamera, kCinematicBegan, kCinematicQueryGameCamera, kCinematicFadeOut, kCinematicFadeIn,
          kCinematicTitleCard, kCinematicSubtitle, kCinematicEnded}},
    };
    for (const auto& [scene, notices] : cases) {
        NoticeTrail trail;
        ASSERT_TRUE(ada.Get<Scenes>().Play(scene));
        for (int tick = 0; tick < 200; ++tick) {
            ada.Get<Scenes>().OnTick(100);
            CiCliUpdate(0.1f);
        }
        EXPECT_EQ(trail.Take(), notices) << scene;
    }
}

}  // namespace
