#include <gtest/gtest.h>

#include "Client/Guild/GuCliContext.h"
#include "Const/ConstMission.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Notices.h"
#include "test/Client/ServerMessage.h"

namespace {

using enum GameMessages::News;
using enum GameMessages::Request;

Bytes Key(uint32_t key) { return Bytes().U8(key).Zeros(15); }
Bytes Cape() { return Bytes().U8(1).U8(2).U8(3).U8(4).U8(5).U16(600).U8(7); }

Bytes Full(uint32_t index, uint32_t key, uint32_t status = 40, uint32_t faction = 1, uint32_t points = 100) {
    return Message(kGuildDescribed)
        .U16(index)
        .Add(Key(key))
        .CountedText(u"Keepers")
        .CountedText(u"ABCDE")
        .U8(status)
        .U8(2)
        .Add(Cape())
        .U8(faction)
        .U32(points)
        .U32(124)
        .U32(112)
        .U32(40)
        .U8(0);
}
Bytes Short(uint32_t index, uint32_t key) {
    return Message(kGuildInShort)
        .U16(index)
        .Add(Key(key))
        .CountedText(u"Others")
        .CountedText(u"O")
        .U8(19)
        .Add(Cape())
        .U8(0)
        .U32(5)
        .U8(2);
}
Bytes Own(uint32_t index, uint32_t key, uint32_t rank) { return Message(kOwnGuild).U16(index).Add(Key(key)).U8(rank); }
Bytes Ally(uint32_t index, uint32_t kind, uint32_t date = 0) {
    return Message(kGuildAlly).U16(index).Add(Key(index)).U8(kind).U32(date);
}
Bytes Member(std::u16string_view name, uint32_t rank, uint32_t onlineState = 0) {
    return Message(kGuildMember).CountedText(name).Zeros(6).U32(0).U32(9).U32(0).U32(onlineState).U8(rank);
}
Bytes Invitation(uint32_t key, uint32_t kind) {
    return Message(kGuildInvitation).Add(Key(key)).CountedText(u"Others").Zeros(4).U32(0).U32(0).U8(kind);
}

class Guilds : public testing::Test {
protected:
    Guilds() { Tell({Full(1, 1), Own(1, 1, 4)}); }
    Notices Tell(std::initializer_list<Bytes> messages) {
        trail.Take();
        for (const Bytes& message : messages) EXPECT_TRUE(world.Tell(message));
        return trail.Take();
    }
    static Numbers Alliance() {
        Numbers guilds;
        for (auto* ally = GuCliAllianceNext(); ally; ally = GuCliAllianceNext(ally)) guilds.push_back(ally->guild);
        return guilds;
    }

    GameWorld world;
    NoticeTrail trail;
};

TEST_F(Guilds, AShortUpdateKeepsTheOtherValuesOfTheSameGuild) {
    const GuildClient::Guild& guild = *GuCliGetGuild(kGuildOwn);
    EXPECT_EQ(guild.tag, u"ABCD");
    EXPECT_EQ(*GuCliGuildGetCape(kGuildOwn), (GuildCape{1, 2, 3, 4, 5, 600, 7}));
    EXPECT_EQ((Numbers{guild.score, guild.rating, guild.serverValue, guild.region}), (Numbers{124, 112, 40, 2}));

    EXPECT_EQ(Tell({Short(1, 1)}), Notices{kGuildToldInShort});
    EXPECT_EQ((Numbers{guild.score, guild.rating, guild.region, guild.isComplete}), (Numbers{0, 112, 2, true}));
    EXPECT_EQ(GuCliGuildGetCape(kGuildOwn), nullptr);
    EXPECT_EQ(GuCliGetFlaggedGuild(), 1u);
    Tell({Short(1, 9)});
    EXPECT_EQ((Numbers{guild.rating, guild.region, guild.isComplete}), (Numbers{0, kGuildNoRegion, false}));
}

TEST_F(Guilds, OnlyThePlayersOwnGuildReportsNewFigures) {
    Tell({Full(2, 2)});
    const Notices figures = {kGuildScoreChanged, kGuildStandingChanged, kGuildServerValueChanged, kGuildRatingChanged};
    for (uint32_t guild : {1, 2})
        EXPECT_EQ(Tell({Message(kGuildScore).U16(guild).U32(1), Message(kGuildStanding).U16(guild).U8(0).U32(2),
                        Message(kGuildServerValue).U16(guild).U32(3), Message(kGuildRating).U16(guild).U32(4)}),
                  guild == 1 ? figures : Notices{});
    EXPECT_EQ(GuCliGetGuild(2)->rating, 4u);

    Tell({Message(kGuildHallMap).U16(5)});
    EXPECT_EQ(GuCliGetGuildMap(), 5u);
    EXPECT_EQ(Tell({Message(kGuildStatus).U16(1).U8(39)}), Notices{kGuildStatusChanged});
    EXPECT_EQ(GuCliGetGuildMap(), kMapNone);
}

TEST_F(Guilds, AnAllianceFormsAndEnds) {
    EXPECT_EQ(Alliance(), Numbers{1});
    EXPECT_EQ(GuCliAllianceGetFaction(), (GuildStanding{1, 100}));

    Tell({Full(2, 2, 0, 1, 20), Full(3, 3, 0, 0, 3), Invitation(2, 0), Invitation(2, 1)});
    EXPECT_EQ(Tell({Ally(1, 2), Ally(3, 2)}),
              (Notices{kGuildInvitationRemoved, kAllianceGuildAdded, kAllianceGuildAdded}));
    EXPECT_EQ(Tell({Ally(2, 3)}), (Notices{kAllianceGuildRemoved, kAllianceGuildAdded}));
    EXPECT_EQ(Alliance(), (Numbers{2, 1, 3}));
    EXPECT_EQ(GuCliAllianceGetKind(kGuildOwn), AllianceKind::kMember);
    EXPECT_EQ(GuCliAllianceGetFaction(), (GuildStanding{1, 120}));

    Tell({Ally(1, 2, 77)});
    EXPECT_EQ(Alliance(), (Numbers{2, 3, 1}));
    EXPECT_EQ(GuCliAllianceGetRecordInfo(kGuildOwn)->date, 77u);

    EXPECT_EQ(Tell({Message(kGuildAllyGone).Add(Key(2))}), (Notices{kAllianceGuildRemoved, kAllianceGuildAdded}));
    EXPECT_FALSE(GuCliGuildIsAllied(2));
    EXPECT_EQ(Tell({Message(kGuildAllyGone).Add(Key(1))}), (Notices{kAllianceCleared, kAllianceGuildAdded}));
    EXPECT_EQ(Alliance(), Numbers{1});
}

TEST_F(Guilds, TheAllianceSurvivesATravel) {
    Tell({Full(2, 2), Full(3, 3), Ally(1, 3), Ally(2, 2), Ally(3, 2)});
    ServiceResetMapState();
    EXPECT_EQ(GuCliGetOwnGuildIndex(), 0u);
    EXPECT_EQ(GuCliGuildGetName(2), nullptr);
    Tell({Message(kGuildAllyGone).Add(Key(3)), Short(8, 2)});
    EXPECT_EQ(Alliance(), (Numbers{0, 8}));
    EXPECT_TRUE(GuCliGuildIsAllied(8));
}

TEST_F(Guilds, MembersComeChangeAndGo) {
    Tell({Member(u"Ana", 3), Member(u"Bo", 5), Message(kGuildMemberGone).CountedText(u"Ana"), Member(u"Cy", 2)});
    EXPECT_EQ(GuCliGetMember(1)->character, u"Cy");
    Tell({Message(kGuildMemberCharacter).CountedText(u"Bo Two"), Message(kGuildMemberChanged).CountedText(u"Bo")});
    EXPECT_EQ(std::u16string(GuCliGuildGetLeaderName()), u"Bo Two");
    Tell({Message(kGuildMemberCharacter).CountedText(u""), Message(kGuildMemberChanged).CountedText(u"Bo")});
    EXPECT_EQ(std::u16string(GuCliGuildGetLeaderName()), u"Bo");
    EXPECT_EQ(GuCliGetSeniorMemberCount(), 1u);
    EXPECT_EQ(Tell({Member(u"Cy", 2, 1)}), (Notices{kGuildMemberRemoved, kGuildMemberAdded}));

    Heard changed(::kGuildMemberChanged);
    Tell({Message(kGuildMemberRank).U8(5), Message(kGuildMemberChanged).CountedText(u"Nobody"),
          Message(kGuildMemberCharacter).CountedText(u"Cy Two"), Message(kGuildMemberPresence).U32(0).U32(3),
          Message(kGuildMemberChanged).CountedText(u"Cy")});
    ASSERT_EQ(changed.records.size(), 1u);
    EXPECT_EQ(changed.records[0].oldOnlineState, 1u);
    const GuildClient::Member& member = *changed.records[0].member;
    EXPECT_EQ(member.rank, GuildRank::kGuest);
    EXPECT_EQ(member.character, u"Cy Two");
    EXPECT_EQ(member.onlineState, 3u);
}

TEST_F(Guilds, EachResetClearsOnlyItsPart) {
    const struct {
        std::function<void()> reset;
        // Whether the guild is known, how many invitations there are, GuCliGetHallValue, GuCliIsAvailable.
        Numbers kept;
    } cases[] = {
        {[&] { world.Tell(Message(kGuildLeft)); }, {true, 1, 7, true}},
        {[&] { world.Tell(Message(kGuildDissolved)); }, {true, 0, 0, true}},
        {GuCliReset, {false, 0, 0, false}},
    };
    for (const auto& [reset, kept] : cases) {
        GuCliReset();
        Tell({Full(1, 1), Own(1, 1, 4), Member(u"Ana", 3), Invitation(2, 1), Message(kGuildHallValue).U32(7),
              Message(kGuildHallValue).U32(3), Message(kGuildAvailable), Message(kGuildEvent).U32(0).CountedText(u"x"),
              Message(kTownHolder).U16(55).U8(0).U8(1).U32(0).CountedText(u"Keepers").Zeros(2).Add(Cape()),
              Message(kTownHoldersComplete).U32(0).U8(0)});
        reset();
        EXPECT_EQ(trail.Take(), (Notices{kAllianceCleared, ::kGuildLeft}));
        EXPECT_EQ((Numbers{GuCliGetGuild(1) != nullptr, GuCliGetInvitationCount(GuildInvitationKind::kGuest),
                           GuCliGetHallValue(), GuCliIsAvailable()}),
                  kept);
        EXPECT_FALSE(GuCliGetOwnGuildIndex() || GuCliGetMember(1) || GuCliGetEvent(0) || GuCliAllianceNext());
        EXPECT_EQ(GuCliGetLocationHolder(55)->guildName, u"Keepers");
    }
}

TEST_F(Guilds, TheAnnouncementGoesToTheChat) {
    ChatTrail chat;
    EXPECT_EQ(Tell({Message(kGuildAnnouncement).CountedText(u"Hi").CountedText(u"Bo")}),
              (Notices{kChatLine, kGuildAnnouncementChanged}));
    EXPECT_EQ(chat.Take(), (ChatLines{{10,
                                       u"\x0314\x0107"
                                       u"Bo\x0001\x0108Hi\x0001"}}));
    EXPECT_EQ(Tell({Message(kGuildAnnouncement).CountedText(u"").CountedText(u"Bo")}),
              Notices{kGuildAnnouncementChanged});
    EXPECT_EQ(GuCliGetAnnouncementAuthor(), u"");
}

TEST_F(Guilds, RequestsNeedTheirRank) {
    auto named = [](uint32_t id) { return Bytes().U16(id).U32(9).CountedText(u"Bo"); };
    const struct {
        void (*request)(const char16_t*, uint32_t);
        uint32_t rank;
        Bytes sent;
    } cases[] = {
        {GuCliDemoteOfficer, 5, named(kDemoteMember)},
        {GuCliTransferLeadership, 5, named(kTransferLeadership)},
        {GuCliInviteGuild, 5, named(kInviteToGuild).U8(0)},
        {GuCliInviteGuest, 4, named(kInviteToGuild).U8(1)},
        {GuCliInviteMember, 4, named(kInviteToGuild).U8(2)},
        {GuCliKickGuest, 4, named(kKickGuest)},
        {GuCliKickMember, 4, named(kKickMember)},
        {GuCliPromoteMember, 4, named(kPromoteMember)},
        {GuCliSetAnnouncement, 4, named(kAnnounce)},
        {[](const char16_t*, uint32_t cookie) { GuCliKickGuild(3, cookie); }, 5, Message(kKickGuild).U32(9).U16(3)},
        {GuCliCancelGuildInvitation, 4, Message(kCancelInvitation).U32(9).U8(0).CountedText(u"Bo")},
        {GuCliCancelMemberInvitation, 4, Message(kCancelInvitation).U32(9).U8(2).CountedText(u"Bo")},
    };
    for (const auto& [request, rank, sent] : cases) {
        Heard answers(kGuildRequestAnswered);
        for (uint32_t own : {rank - 1, rank}) {
            Tell({Message(kOwnGuildRank).U8(own)});
            request(u"Bo", 9);
        }
        EXPECT_EQ(answers.records, (std::vector<GuildAnswer>{{9, 25}}));
        EXPECT_EQ(world.Sent(), Hex(sent));
    }
}

// The guild's data outlives the connection to a game server, so players may try to leave the guild while they change
// maps.
TEST_F(Guilds, ARequestBetweenTwoServersIsNotSent) {
    GcSetGameConn(nullptr);
    GuCliLeaveGuild(1);
    EXPECT_EQ(world.Sent(), "");
}

TEST_F(Guilds, InvitationsAreAnsweredByTheirSlots) {
    Heard answers(kGuildRequestAnswered);
    // The last message makes the player a guild member. This ends the first invitation, which was for membership.
    Tell({Invitation(5, 2), Invitation(6, 1), Invitation(6, 1), Own(1, 1, 3)});
    EXPECT_EQ(GuCliGetInvitationCount(GuildInvitationKind::kGuest), 1u);
    GuCliAcceptInvitation(1, 8);
    GuCliDeclineInvitation(2, 9);
    GuCliLeaveAlliance(10);
    EXPECT_EQ(answers.records, (std::vector<GuildAnswer>{{8, 17}}));
    EXPECT_EQ(world.Sent(), Hex(Message(kDeclineInvitation).U32(9).Add(Key(6)).U8(1)));
}

TEST_F(Guilds, AFullListTakesOnlyRepeatedInvitations) {
    Tell({Invitation(5, 1)});
    auto& invitations = GuCliState::Get().invitations;
    while (invitations.HasRoom()) invitations.AddAndNumber({}, &GuildClient::Invitation::slot);
    EXPECT_EQ(Tell({Invitation(5, 1)}), (Notices{kGuildInvitationRemoved, kGuildInvitationAdded}));
    EXPECT_EQ(Tell({Invitation(6, 1)}), Notices{});
}

TEST_F(Guilds, InvalidMessagesChangeNothing) {
    EXPECT_EQ(Tell({Own(9, 9, 5), Ally(9, 2), Ally(1, 0), Ally(1, 4), Full(0, 2), Full(2, 2, 0, 5), Member(u"Ana", 6),
                    Member(u"Ana", 3, 4), Invitation(2, 3), Message(kGuildScore).U16(9).U32(0),
                    Message(kGuildStatus).U16(9).U8(0), Message(kGuildStanding).U16(1).U8(255).U32(0),
                    Message(kGuildHallMap).U16(878), Message(kGuildMemberRank).U8(255),
                    Message(kGuildMemberChanged).CountedText(u"Ana"), Message(kGuildAllyGone).Add(Key(9))}),
              Notices{});
    EXPECT_EQ(GuCliGetOwnRank(), GuildRank::kOfficer);
}

}  // namespace
