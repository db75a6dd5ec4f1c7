#include <gtest/gtest.h>

#include "Client/AgentViews.h"
#include "Client/Mission/MsCliLists.h"
#include "Client/Party/PyCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Client/Party/PyCliSearch.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Notices.h"
#include "test/Client/ServerMessage.h"

namespace {

using enum GameMessages::News;
using enum GameMessages::Request;

Bytes Words(uint32_t id, std::initializer_list<uint32_t> words) {
    Bytes message = Bytes().U16(id);
    for (uint32_t word : words) message.U16(word);
    return message;
}
Bytes Player(uint32_t party, uint32_t number) { return Words(kPartyPlayer, {party, number}).U8(1); }
Bytes Hero(uint32_t owner, uint32_t agent, uint32_t hero) {
    return Words(kPartyHero, {7, owner, agent}).U8(hero).U8(20);
}
Bytes Henchman(uint32_t agent) { return Words(kPartyHenchman, {7, agent}).CountedText(u"Ana").U8(1).U8(2); }
Bytes EntryState(uint32_t state, std::u16string_view text = u"") {
    return Message(kMissionEntry).U8(state).U8(1).CountedText(text);
}
Bytes Battle(uint32_t index, uint32_t type, uint32_t tournament = 0) {
    return Message(kBattleToChoose).U8(index).U8(type).CountedText(u"Pit").U32(0).U8(0).U32(tournament);
}
Bytes Search(uint32_t id) {
    return Words(kSearchEntry, {id, 2})
        .U8(3)
        .U8(4)
        .U8(5)
        .U8(6)
        .U8(7)
        .CountedText(u"Come")
        .CountedText(u"Bo")
        .U8(10)
        .U8(11)
        .U8(12)
        .U32(13);
}

class Parties : public testing::Test, AgentViews {
protected:
    Parties() {
        SetViews(this);
        start = Tell({Words(kPartyBegins, {7}), Player(7, 3), Player(7, 4), Hero(3, 21, 5), Henchman(22),
                      Words(kPartyComplete, {7}), Words(kOwnParty, {7}).U8(1)});
    }
    ~Parties() override { SetViews(nullptr); }
    void AvUpdateAgentAllyFlag(AgentId agent) override { recoloured.push_back(agent); }

    Notices Tell(std::initializer_list<Bytes> messages) {
        trail.Take();
        for (const Bytes& message : messages) EXPECT_TRUE(world.Tell(message));
        return trail.Take();
    }
    static Numbers Members() {
        Numbers ids;
        for (const PartyClient::Member& member : PyCliPartyGetMembers(kPartyOwn)) ids.push_back(member.id);
        return ids;
    }

    GameWorld world;
    NoticeTrail trail;
    Notices start;
    Numbers recoloured;
};

TEST_F(Parties, MembersFollowTheRoster) {
    EXPECT_EQ(start, (Notices{kPartyOwnChanged, kPartyLeaderChanged}));
    EXPECT_EQ(Members(), (Numbers{3, 21, 4, 22}));

    Heard left(::kPartyPlayerLeft);
    EXPECT_EQ(Tell({Words(kPartyPlayerLeft, {7, 3})}), Notices{::kPartyPlayerLeft});
    EXPECT_EQ(left.records.at(0).party, 0u);
    EXPECT_EQ(Members(), (Numbers{4, 22}));
    EXPECT_EQ(PyCliGetPartyOrBlank(kPartyOwn).heroes.size(), 1u);

    EXPECT_EQ(Tell({Henchman(22), Henchman(4), Hero(4, 24, 0)}), (Notices{kPartyHenchmanJoined, kPartyHeroJoined}));
    for (int twice = 0; twice < 2; ++twice) PyCliPartyAddMinion(7, 30);
    EXPECT_EQ(trail.Take(), Notices{kPartyMinionJoined});
    EXPECT_EQ(Members(), (Numbers{4, 24, 22, 4, 30}));
    EXPECT_EQ(PyCliPartyFindMemberByAgent(kPartyOwn, 4)->position, 3u);
    EXPECT_EQ(PyCliPartyFindMemberByPlayer(7, 4)->position, 0u);

    EXPECT_EQ(Tell({Words(kPartyHeroLeft, {7, 4, 24}), Words(kPartyHeroLeft, {7, 3, 21}), Words(kHenchmanLeft, {7, 22}),
                    Words(kAllHenchmenLeft, {7})}),
              (Notices{::kPartyHeroLeft, kPartyHenchmanLeft, kPartyAllHenchmenLeft}));
    EXPECT_EQ(Members(), (Numbers{4, 30}));
    EXPECT_EQ(recoloured, (Numbers{4, 24, 30, 24, 21, 22}));
}

TEST_F(Parties, AHeroWhoComesBackAsAnotherAgentTakesTheOldPlace) {
    EXPECT_EQ(Tell({Hero(3, 31, 5), Words(kPartyHeroLeft, {7, 3, 21})}), (Notices{::kPartyHeroLeft, kPartyHeroJoined}));
    EXPECT_EQ(Members(), (Numbers{3, 31, 4, 22}));

    Tell({Hero(4, 24, 0), Hero(4, 25, 0)});  // hero 0 means any unknown hero, so these messages add two heroes
    EXPECT_EQ(Members(), (Numbers{3, 31, 4, 24, 25, 22}));
}

TEST_F(Parties, APartyThatIsSentAgainKeepsItsPlaceAndItsMinions) {
    const PartyClient::Party* before = &PyCliGetPartyOrBlank(kPartyOwn);
    PyCliPartyAddMinion(0, 30);
    EXPECT_EQ(Tell({Words(kPartyBegins, {7}), Player(7, 9)}), Notices{});
    EXPECT_EQ(Members().size(), 5u);
    Tell({Words(kPartyComplete, {7})});
    EXPECT_EQ(&PyCliGetPartyOrBlank(7), before);
    EXPECT_EQ(Members(), (Numbers{9, 30}));
}

TEST_F(Parties, PlayersFlagsChange) {
    EXPECT_EQ(Tell({Words(kPartyPlayerIsFlagged, {7, 3}), Words(kPartyPlayerIsAbsent, {7, 3}),
                    Words(kPartyPlayerReady, {7, 3}).U8(1)}),
              (Notices{kPartyPlayerFlagged, kPartyPlayerAbsent, kPartyPlayerReadyChanged}));
    const PartyClient::Player& player = *PyCliPartyFindPlayer(kPartyOwn, 3);
    EXPECT_TRUE(player.isFlagged && !player.isPresent && player.isReady);
    EXPECT_EQ(Tell({Words(kPartyPlayerIsUnflagged, {7, 3}), Words(kPartyPlayerIsPresent, {7, 3})}),
              (Notices{kPartyPlayerUnflagged, kPartyPlayerPresent}));
    EXPECT_TRUE(!player.isFlagged && player.isPresent);
}

TEST_F(Parties, TheNewestCalledTargetCounts) {
    Heard marks(kPartyMarked);
    for (auto [player, agent] : {std::pair(3, 50), {4, 51}, {3, 0}, {4, 0}, {9, 52}, {3, 50}, {4, 51}, {4, 0}})
        PyCliSetMarkedAgent(player, agent);
    EXPECT_EQ(marks.records, (std::vector<PartyMarked>{
                                 {3, 50, 0}, {4, 51, 0}, {0, 0, 3}, {0, 0, 4}, {3, 50, 0}, {4, 51, 0}, {3, 50, 4}}));

    PyCliSetMarkedAgent(4, 51);
    Tell({Player(7, 5), Words(kPartyPlayerLeft, {7, 3})});
    EXPECT_EQ(PyCliGetMarkedPlayer(0)->number, 4u);
    Tell({Words(kPartyPlayerLeft, {7, 4})});
    EXPECT_EQ(PyCliGetMarkedPlayer(0), nullptr);
}

TEST_F(Parties, OnlyOpenInvitationsAreAnsweredAndOnlyByTheLeader) {
    Tell({Words(kPartyBegins, {8}), Player(8, 6), Words(kPartyComplete, {8}), Words(kPartyBegins, {9}),
          Words(kPartyComplete, {9})});
    EXPECT_EQ(Tell({Words(kSentPartyInvitation, {8}), Words(kReceivedPartyInvitation, {9}),
                    Words(kReceivedPartyInvitation, {8})}),
              (Notices{kPartyInvitationSent, kPartyInvitationReceived}));
    EXPECT_TRUE(PyCliIsPlayerInvited(6));
    for (uint32_t party : {8, 9}) {
        PyCliAcceptInvitation(party);
        PyCliCancelInvitation(party);
    }
    EXPECT_EQ(world.Sent(), Hex(Words(kCancelPartyInvitation, {8}).Add(Words(kAcceptPartyInvitation, {9}))));

    Heard ended(kPartyInvitationEnded);
    Tell({Words(kReceivedPartyInvitationEnds, {8}), Words(kSentPartyInvitationEndsOtherwise, {8}),
          Message(kPartyLeadership).U8(0)});
    ASSERT_EQ(ended.records.size(), 1u);
    EXPECT_EQ(uint32_t(ended.records[0].entry), 3u);
    PyCliDeclineInvitation(9);
    PyCliKickPlayer(4);
    PyCliLeaveParty();
    EXPECT_EQ(world.Sent(), Hex(Words(kLeaveParty, {})));
}

TEST_F(Parties, RequestsHaveTheRightBytes) {
    const std::pair<void (*)(), Bytes> cases[] = {
        {[] { PyCliSetHardMode(true); }, Words(kSetHardMode, {}).U8(1)},
        {[] { PyCliAddHenchman(22); }, Words(kAddHenchman, {22})},
        {[] { PyCliInvitePlayer(6); }, Words(kInviteToParty, {6})},
        {[] { PyCliInvitePlayerByName(u"Abcdefghij Klmnopqrstu"); },
         Words(kInviteToPartyByName, {}).CountedText(u"Abcdefghij Klmnopqr")},
        {[] { PyCliKickHenchman(22); }, Words(kKickHenchman, {22})},
        {[] { PyCliKickPlayer(4); }, Words(kKickPlayer, {4})},
        {[] { PyCliSearchPost(2, u"Hi", 9); }, Words(kPostSearch, {}).U8(2).CountedText(u"Hi").U16(0)},
        {PyCliSearchWithdraw, Words(kWithdrawSearch, {})},
        {[] { PyCliSetReady(true); }, Words(kSetReady, {}).U8(1)},
        {[] { PyCliTravelByKey({5}, 1); }, Words(kTravelToHall, {5}).Zeros(14).U8(1)},
        {[] { PyCliTravelToMap(55, 1, 2, 3, 4); }, Words(kTravelToMap, {55}).U8(1).U16(2).U8(3).U8(4)},
        {[] { PyCliTravelDefault(1); }, Words(kTravelFromHall, {}).U8(1)},
        {[] { PyCliEnterMission(55, 6, 1); }, Words(kEnterMission, {55}).U32(6).U8(1)},
    };
    for (const auto& [request, bytes] : cases) {
        request();
        EXPECT_EQ(world.Sent(), Hex(bytes));
    }
}

TEST_F(Parties, ABattleChoiceAndAMissionEntryEachLockTheParty) {
    EXPECT_EQ(Tell({Words(kGuideModeEnds, {})}), Notices{});
    EXPECT_FALSE(PyCliIsLocked());
    EXPECT_EQ(Tell({Words(kGuideModeBegins, {}), Words(kGuideModeBegins, {})}),
              (Notices{kPartyLockChanged, kPartyChoosingBattleChanged}));
    EXPECT_EQ(Tell({EntryState(1, u"\x0103"), EntryState(3, u"\x0103")}),
              (Notices{kPartyEnteringChanged, kPartyStatusLine}));
    EXPECT_TRUE(PyCliIsEntryPending());
    EXPECT_EQ(Tell({Words(kGuideModeEnds, {})}), (Notices{kMsScheduleChanged, kPartyChoosingBattleChanged}));
    EXPECT_TRUE(PyCliIsLocked());
    EXPECT_EQ(Tell({EntryState(0)}), (Notices{kPartyEnteringChanged, kPartyLockChanged}));

    Tell({EntryState(1), Words(kMapMustBeChosen, {})});
    EXPECT_TRUE(PyCliIsToChooseAMap());
    ServiceResetMapState();
    EXPECT_FALSE(PyCliIsLocked() || PyCliIsEntering() || PyCliIsToChooseAMap() || PyCliGetOwnPartyId());
}

TEST_F(Parties, OneEntryWaitsForItsAnswerAtATime) {
    Heard failed(kPartyEntryFailed);
    Tell({Battle(1, 0)});
    PyCliEnterBattle(1, u"");  // refused: the leader isn't choosing a battle
    PyCliEnterGuideMode();
    PyCliEnterMissionDefault(0);  // refused: PyCliEnterGuideMode still waits for its answer
    Tell({Words(kGuideModeBegins, {})});
    PyCliEnterBattle(2, u"");
    PyCliEnterBattle(1, u"x");
    PyCliEnterBattle(1, u"x");
    Tell({Message(kBattleEntryFailed).U8(1), Message(kPartyLeadership).U8(0)});
    PyCliEnterMissionDefault(0);

    Numbers codes;
    for (const PartyEntryError& error : failed.records) codes.push_back(error.code);
    EXPECT_EQ(codes, (Numbers{42, 2, 42, 2, 80, 55}));
    EXPECT_EQ(world.Sent(), Hex(Message(kEnterGuideMode).Add(Message(kEnterBattle).U8(1).CountedText(u"x"))));

    Tell({Message(kPartyLeadership).U8(1)});
    PyCliAcceptRedirect();
    EXPECT_EQ(world.Sent(), "");
    Tell({Words(kOtherMissionOffered, {})});
    PyCliAcceptRedirect();
    PyCliCancelEntry();
    Tell({EntryState(1)});
    PyCliCancelEntry();
    EXPECT_EQ(world.Sent(), Hex(Message(kAcceptRedirect).Add(Message(kCancelEntry))));
}

TEST_F(Parties, ErrorsComeWithTheirTexts) {
    ChatTrail chat;
    EXPECT_EQ(Tell({Message(kPartyRequestFailed).U8(9), Message(kGuideModeRequestFailed).U8(33),
                    Message(kEntryCancelFailed).U8(46), Message(kPartyRequestFailed).U8(70)}),
              (Notices{kChatLine, ::kPartyRequestFailed, kChatLine, kPartyBattleChoiceFailed, kChatLine,
                       kPartyCancelFailed, kChatLine, ::kPartyRequestFailed}));
    EXPECT_EQ(chat.Take(), (ChatLines{{10, TextEncodeId(2585)},
                                      {10, TextEncodeId(2599)},
                                      {10, TextEncodeFormat(2601, {{kNum1, 0}, {kNum2, 0}})},
                                      {10, TextEncodeFormat(82876, {{kCoded1, TextEncodeId(82779)}})}}));
}

TEST_F(Parties, BattlesOfUnknownTournamentsAreLeftOut) {
    EXPECT_EQ(
        Tell({Battle(1, 6), Battle(2, 0, 99), Battle(3, 7), Battle(5, 4), Battle(6, 0), Message(kBattleGone).U8(6)})
            .size(),
        5u);
    uint32_t cursor = 0;
    EXPECT_EQ(PyCliNextBattle(cursor)->index, 5u);
    EXPECT_EQ(PyCliNextBattle(cursor), nullptr);
}

TEST_F(Parties, MissionChoicesAreAskedForOnce) {
    Heard choices(kPartyMissionChoices);
    PyCliRequestMissionChoices();
    Tell({Words(kMissionChoices, {2, 55, 2}).U8(1).U32(7).U32(8).U32(9)});
    PyCliRequestMissionChoices();
    EXPECT_EQ(world.Sent(), Hex(Words(kListMissionChoices, {})));
    ASSERT_EQ(choices.records.size(), 2u);
    EXPECT_EQ(choices.records[1].maps, (Numbers{55, 2}));
    EXPECT_EQ(choices.records[1].options.at(0).description, 9u);
    EXPECT_EQ(Tell({Words(kMissionChoices, {1, 55}).U8(0)}), Notices{});
}

TEST_F(Parties, TheSearchKeepsTheLinksOfThePlayersEntry) {
    EXPECT_EQ(Tell({Search(1), Search(2), Search(3), Search(3), Words(kOwnSearchEntry, {1})}),
              (Notices{kPartySearchAdded, kPartySearchAdded, kPartySearchAdded, kPartySearchChanged,
                       kPartySearchOwnChanged}));
    const PartyClient::SearchEntry& entry = *PyCliSearchGet(2);
    EXPECT_EQ((Numbers{entry.district, entry.valueH, entry.valueJ, entry.category, entry.valueF, entry.valueN}),
              (Numbers{2, 3, 5, 6, 7, 13}));
    EXPECT_EQ(Tell({Words(kJoinRequest, {1, 2}), Words(kJoinRequest, {3, 1}), Words(kJoinRequest, {2, 3}),
                    Words(kJoinRequest, {1, 9})}),
              (Notices{kPartySearchJoinRequestSent, kPartySearchJoinRequestReceived}));
    EXPECT_TRUE(PyCliSearchIsLinkedTo(2) && PyCliSearchIsLinkedFrom(3) && !PyCliSearchIsLinkedFrom(2));

    Heard changed(kPartySearchChanged);
    Tell({Words(kSearchEntryCategory, {2}).U8(6).U8(7), Words(kSearchEntryCategory, {2}).U8(1).U8(7)});
    ASSERT_EQ(changed.records.size(), 1u);
    EXPECT_EQ(changed.records[0].what, 4u);
    EXPECT_EQ(Tell({Words(kJoinRequestEnds, {3, 1}), Words(kSearchEntryGone, {3}), Words(kSearchEntryGone, {2})}),
              (Notices{kPartySearchJoinRequestEnded, kPartySearchRemoved, kPartySearchJoinRequestEnded,
                       kPartySearchRemoved}));
}

TEST_F(Parties, InvalidMessagesChangeNothing) {
    EXPECT_EQ(Tell({Words(kOwnParty, {9}).U8(0), Player(9, 1), Words(kPartyPlayerLeft, {7, 9}),
                    Words(kPartyPlayerIsFlagged, {9, 3}), Words(kPartyComplete, {7}), Words(kSentPartyInvitation, {9}),
                    Words(kSentPartyInvitationEnds, {7}), Hero(3, 25, 38), Message(kBattleGone).U8(0),
                    Words(kSearchEntryGone, {1}), Message(kPartyRequestFailed).U8(80),
                    Message(kMissionEntryFailed).U8(255), Message(kBattleEntryFailed).U8(8),
                    Message(kTravelWarning).U8(255), Words(kMissionChoices, {1, 877}).U8(1).Zeros(12)}),
              Notices{});
    EXPECT_TRUE(PyCliIsLeader());
    EXPECT_EQ(Members(), (Numbers{3, 21, 4, 22}));
}

}  // namespace
