#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Controls/DlgMsg.h"
#include "Ui/Game/Guild/GuildParts.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "Ui/Widgets/UiSmall.h"
#include "test/Ui/Game/Windows.h"

namespace {

class GuildWindow : public Windows {
protected:
    enum Rank : uint32_t { kInvited = 1, kGuest, kMember, kOfficer, kLeader };
    enum Page : int32_t { kRoster, kStatus, kInvitations, kAlliance };
    static constexpr int32_t kFailureBox = 1, kBox = 1, kRows = 2;

    void Join(Rank rank, uint32_t gold = 0) {
        EnterWithBags(kTown, gold);
        MsCliSetCharacterName(u"Ada");
        Tell(1, u"Keepers");
        Say(kOwnGuild, {1, 1, 0, 0, 0, uint32_t(rank)});
        Add(u"Ada", rank);
        Say(kGuildAvailable);
        GmViewOpenWindow(kGmGuild);
        m_listener.Listen(kChatLine, [this](const ChatLine& line) { lines += ReadCoded(line.text); });
        Sent();
    }
    void Tell(uint32_t guild, const char16_t* name) { Say(kGuildDescribed, {guild, guild, 0, 0, 0, name, u"T", 40}); }
    void Add(const char16_t* name, Rank rank, uint32_t minutesOffline = 0, bool isOnline = true) {
        Say(kGuildMember,
            {name, u"", u"", u"", 0, minutesOffline, 0, int(isOnline && !minutesOffline), uint32_t(rank)});
    }

    HFrame PageOf(Page page) const { return CtlPageGetPage(At({kGmGuild, 0, 3}), page); }
    HFrame Group(uint32_t number, Page page = kRoster) const {
        return CtlFrameListGetItem(At(PageOf(page), {0}), int32_t(number));
    }
    static std::u16string NameOf(HFrame row) { return GuCliGetMember(uint32_t(FrameGetId(row)))->name; }
    std::u16string Names(Rank rank) const {
        std::u16string names;
        for (HFrame row : UiGetChildren(At(Group(rank), {kRows}))) names += NameOf(row) + u" ";
        return names;
    }
    HFrame Row(Rank rank, const std::u16string& name) const {
        for (HFrame row : UiGetChildren(At(Group(rank), {kRows})))
            if (NameOf(row) == name) return row;
        return 0;
    }
    // Picks the request from the row's menu, and confirms it. Returns false if there was no question.
    bool Choose(HFrame row, GuildRequest request) {
        FrameNotifyParent(At(row, {0}), kUiMenuPicked, FrameDataFromValue(UserWord(request)));
        return Agree(At(row, {3}));
    }
    static bool Agree(HFrame question) {
        if (question) {
            FrameNotifyParent(question, kDlgMsgYes);
            FrameDestroy(question);
        }
        return question;
    }
    uint32_t SentCookie(uint32_t id) {
        const std::vector<ClientMessage> sent = Sent();
        EXPECT_TRUE(sent.size() == 1 && sent[0].id == id);
        return sent.empty() ? 0 : sent[0].Number(0);
    }

    std::string lines;
    NoticeListener m_listener;
};

TEST(GuildGuest, HasEightHoursRoundedUp) {
    const std::pair<uint32_t, GuildTimeLeft> cases[] = {{0, {8, true}},     {419, {2, true}},  {420, {1, true}},
                                                        {421, {59, false}}, {479, {1, false}}, {500, {0, false}}};
    for (const auto& [used, left] : cases) EXPECT_EQ(GuildGuestTimeLeft(used), left) << used;
}

TEST_F(GuildWindow, SortsByPresenceAndFollowsItsMembers) {
    Join(kOfficer);
    Add(u"Abe", kMember, 0, false);
    Add(u"Bea", kMember, 2 * 24 * 60);
    Add(u"Dan", kMember, 185);
    Add(u"Cy", kMember, 190);
    Add(u"Zoe", kMember);
    EXPECT_EQ(Names(kMember), u"Zoe Cy Dan Bea Abe ");
    Say(kGuildMemberPresence, {24 * 60, 0});
    Say(kGuildMemberChanged, {u"Zoe"});
    Say(kGuildMemberRank, {4});
    Say(kGuildMemberChanged, {u"Cy"});
    Say(kGuildMemberGone, {u"Abe"});
    EXPECT_EQ(Names(kMember), u"Dan Zoe Bea ");
    EXPECT_EQ(Names(kOfficer), u"Ada Cy ");

    EXPECT_TRUE(At(Group(kGuest), {kBox}));
    Say(kOwnGuildRank, {3});
    EXPECT_FALSE(Group(kGuest) || Group(kInvited));
    Say(kGuildLeft);
    Live(100);
    EXPECT_TRUE(At({kGmGuild, 0, 2}) && !FrameHasHandler(At({kGmGuild, 0, 3}), UiCtlPageProc));
}

TEST_F(GuildWindow, OffersOnlyWhatTheRankAllows) {
    Join(kOfficer);
    Add(u"Bo", kMember);
    Add(u"Dora", kOfficer);
    EXPECT_FALSE(Choose(Row(kOfficer, u"Dora"), GuildRequest::kExpelMember));
    EXPECT_FALSE(Choose(Row(kMember, u"Bo"), GuildRequest::kHandOver));
    EXPECT_TRUE(Choose(Row(kMember, u"Bo"), GuildRequest::kPromote));
    EXPECT_TRUE(Choose(Row(kOfficer, u"Ada"), GuildRequest::kLeaveGuild));
    EXPECT_EQ(SentIds(), (Numbers{kPromoteMember, kLeaveGuild}));

    Say(kOwnGuildRank, {5});
    EXPECT_FALSE(Choose(Row(kOfficer, u"Ada"), GuildRequest::kDisband));
    Say(kGuildMemberGone, {u"Bo"});
    Say(kGuildMemberGone, {u"Dora"});
    EXPECT_TRUE(Choose(Row(kOfficer, u"Ada"), GuildRequest::kDisband));
}

TEST_F(GuildWindow, DoesntMistakeALateAnswerForAnother) {
    Join(kLeader);
    Add(u"Bo", kMember);
    Choose(Row(kMember, u"Bo"), GuildRequest::kExpelMember);
    const uint32_t expelling = SentCookie(kKickMember);
    GmViewCloseWindow(kGmGuild);
    GmViewOpenWindow(kGmGuild);
    Choose(Row(kMember, u"Bo"), GuildRequest::kPromote);
    const uint32_t promoting = SentCookie(kPromoteMember);
    Say(kGuildAnswer, {expelling, 0});
    EXPECT_EQ(lines, "");
    Say(kGuildAnswer, {promoting, 0});
    EXPECT_TRUE(lines.starts_with("(1851 ")) << lines;
}

TEST_F(GuildWindow, ReportsARefusalThatArrivesAtOnce) {
    Join(kMember);
    EXPECT_EQ(GuildTransactionStart(GuildRequest::kExpelMember, {u"Bo"}, u"Bo"), 0u);
    EXPECT_EQ(SentIds(), Numbers{});
    EXPECT_TRUE(At({kGmGuild, kFailureBox}));
}

TEST_F(GuildWindow, RemembersPageAndCollapsedGroups) {
    Join(kLeader);
    FrameNotifyParent(At(Group(kLeader), {0}), kUiHeaderToggled, nullptr);
    FrameNotifyParent(At({kGmGuild, 0, 3}), kCtlPagePicked, FrameDataFromValue(kAlliance));
    GmViewCloseWindow(kGmGuild);
    GmViewOpenWindow(kGmGuild);
    EXPECT_EQ(CtlPageGetCurrent(At({kGmGuild, 0, 3})), kAlliance);
    EXPECT_FALSE(FrameIsVisible(At(Group(kLeader), {kRows})));
}

TEST_F(GuildWindow, AGroupsHintKeepsALineFromTheRowsIfThereIsNoBox) {
    constexpr int32_t kHeader = 0, kHint = 3;
    Join(kOfficer);
    Add(u"Cy", kInvited);
    const HFrame group = Group(kInvited);
    const float line = FrameGetFontHeight(group), halfLine = std::floor(line / 2);
    const auto gap = [&](int32_t upper, int32_t lower) {
        const FramePlace below = FrameGetPlacement(At(group, {lower}));
        return FrameGetPlacement(At(group, {upper})).position.y - below.position.y - below.size.y;
    };
    Live(40);
    for (const auto& [upper, lower] : {std::pair(kHeader, kHint), {kHint, kBox}, {kBox, kRows}})
        EXPECT_EQ(gap(upper, lower), halfLine) << lower;
    Say(kOwnGuildRank, {kMember});
    // The text of this hint is in a file that the tests don't have.
    CtlTextMlSetText(At(group, {kHint}), TextEncodePlain(u"Only officers"));
    Live(40);
    EXPECT_EQ(gap(kHint, kRows), line);
}

TEST_F(GuildWindow, InvitesOnlyWithTheGoldForIt) {
    Join(kOfficer, 99);
    const HFrame box = At(Group(kInvited), {kBox});
    FrameSetFocus(At(box, {1}));
    Type(At(box, {1}), u"Cy");
    Press(kKeyEscape);
    EXPECT_FALSE(FrameGetFocus()) << "all keys would be letters";
    Push(At(box, {0}));
    EXPECT_TRUE(At(box, {3}) && !At(box, {4}));
    Say(kGoldGained, {kInventory, 1});
    Push(At(box, {0}));
    Agree(At(box, {4}));
    EXPECT_TRUE(Requests().ends_with(" Cy 2; "));
    EXPECT_EQ(CtlEditGetText(At(box, {1})), u"");
}

TEST_F(GuildWindow, ARefusedAnnouncementIsTakenBack) {
    Join(kOfficer);
    const HFrame panel = At(PageOf(kStatus), {0}), text = At(panel, {2});
    Push(At(panel, {3}));
    Type(text, u"Mine");
    Say(kGuildAnnouncement, {u"Theirs", u"Dora"});
    Push(At(panel, {5}));
    EXPECT_EQ(CtlEditGetText(text), u"Mine");
    Say(kGuildAnswer, {SentCookie(kAnnounce), 25});
    EXPECT_EQ(CtlEditGetText(text), u"Theirs");

    Push(At(panel, {3}));
    Say(kOwnGuildRank, {3});
    EXPECT_TRUE(CtlEditGetReadOnly(text) && !FrameIsVisible(At(panel, {3})));
}

TEST_F(GuildWindow, AGuestCanTravelAndAnAllianceIsAcceptedOnce) {
    Join(kLeader);
    uint32_t hall = 0;
    m_listener.Listen(kUiTravelToHall, [&](const GcId& key) { hall = key[0]; });
    Say(kGuildInvitation, {7, 0, 0, 0, u"Hosts", u"H", u"Ida", 0, 0, 1});
    Push(At(PageOf(kInvitations), {3, 2}));
    EXPECT_EQ(hall, 7u);

    Say(kGuildInvitation, {8, 0, 0, 0, u"Allies", u"A", u"Ida", 0, 0, 0});
    Push(At(PageOf(kAlliance), {2, 2}));
    Push(At(PageOf(kAlliance), {2, 2}));
    EXPECT_EQ(SentIds(), Numbers{kAcceptInvitation});
    Say(kGuildInvitationGone, {8, 0, 0, 0, 0});
    EXPECT_FALSE(At(PageOf(kAlliance), {2}));
}

TEST_F(GuildWindow, ARepeatedInvitationIsNotMistakenForAnother) {
    constexpr int32_t kToJoin = 2, kAccept = 2, kDecline = 3;
    EnterWithBags(kTown);
    Say(kGuildAvailable);
    GmViewOpenWindow(kGmGuild);
    const auto invite = [this](int key) { Say(kGuildInvitation, {key, 0, 0, 0, u"Hosts", u"H", u"Ida", 0, 0, 2}); };
    for (int key : {7, 8, 7}) invite(key);
    Push(At({kGmGuild, 0, kToJoin, kAccept}));
    EXPECT_EQ(SentIds(), Numbers{});

    // After an answer, the next invitation can be answered at once.
    CtlFrameListSelect(At({kGmGuild, 0, kToJoin, 1}), 2);
    Push(At({kGmGuild, 0, kToJoin, kDecline}));
    Say(kGuildInvitationGone, {8, 0, 0, 0, 2});
    EXPECT_TRUE(FrameIsEnabled(At({kGmGuild, 0, kToJoin, kAccept})));
}

TEST_F(GuildWindow, AlliesBeginBelowTheInvitationsWhateverTheHeight) {
    Join(kLeader);
    FrameNotifyParent(At({kGmGuild, 0, 3}), kCtlPagePicked, FrameDataFromValue(kAlliance));
    Say(kGuildInvitation, {8, 0, 0, 0, u"Allies", u"A", u"Ida", 0, 0, 0});
    for (const float height : {500.0f, 600.0f, 450.0f}) {
        FrameSetRect(At({kGmGuild}), {100, 700 - height}, {450, height});  // as if the player dragged the lower edge
        Live(40);
        const FramePlace allies = FrameGetPlacement(At(PageOf(kAlliance), {0}));
        EXPECT_EQ(allies.position.y + allies.size.y, FrameGetPlacement(At(PageOf(kAlliance), {2})).position.y - 8);
    }
}

TEST_F(GuildWindow, ExpelsTheChosenAlly) {
    constexpr int32_t kExpel = 3, kLeave = 4, kQuestion = 8;
    Join(kLeader);
    Tell(2, u"Salt");
    Say(kGuildAlly, {1, 1, 0, 0, 0, 3});
    Say(kGuildAlly, {2, 2, 0, 0, 0, 2});
    const HFrame page = PageOf(kAlliance);
    Tap(At(Group(3, kAlliance), {kRows, 1}));
    EXPECT_FALSE(FrameIsVisible(At(page, {kExpel})) || FrameIsEnabled(At(page, {kLeave})));
    Tap(At(Group(2, kAlliance), {kRows, 2}));
    Push(At(page, {kExpel}));
    Agree(At(page, {kQuestion}));
    EXPECT_FALSE(FrameIsEnabled(At(page, {kExpel})));
    Say(kGuildAnswer, {SentCookie(kKickGuild), 0});
    EXPECT_TRUE(FrameIsEnabled(At(page, {kExpel})));
    Say(kGuildAllyGone, {2, 0, 0, 0});
    EXPECT_FALSE(Group(2, kAlliance) || FrameIsEnabled(At(page, {kExpel})));
}

}  // namespace
