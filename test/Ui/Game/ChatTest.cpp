#include "Client/Account/Friend.h"
#include "Client/Chat/Chat.h"
#include "Client/Guild/GuCli.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlView.h"
#include "Net/Client/Gc.h"
#include "Net/Client/GcFriend.h"
#include "Ui/Game/Chat/GmChatInput.h"
#include "Ui/Game/Chat/GmChatMarkup.h"
#include "Ui/Game/Chat/GmChatWindow.h"
#include "Ui/Game/Chat/GmSocial.h"
#include "Ui/Game/Common/GmCharAction.h"
#include "Ui/Game/Common/GmChat.h"
#include "test/Ui/Game/Windows.h"

namespace {

class Chat : public Windows {
protected:
    enum Child : int32_t { kSwitch, kMessage, kName, kFilters, kLog, kTabs };

    Chat() { CtChatEditStartNameUpdates(); }
    ~Chat() override {
        Leave();
        CtChatEditClear();
    }
    HFrame Part(int32_t id) const { return At({kGmChat, id}); }
    std::vector<HFrame> Lines() const { return UiGetChildren(CtlViewGetContent(At(Part(kLog), {0}))); }
    static void Hear(ChatChannel channel, const std::u16string& words) {
        FrameBroadcast(kChatLine, {channel, Literal(words).c_str()});
    }
    // Presses a key with Shift, and types what the player's keyboard has there.
    void TypeWithShift(uint32_t key, char16_t character) {
        KeyDown(key, kEvtShift);
        Event(EvtType::kCharacter, EvtCharacter{character, 0, kEvtShift});
        KeyUp(key);
    }
    std::string Send(const char16_t* text) {
        GmViewSend(kGmChat, GmChatOpenForLine);
        FrameSetFocus(Part(kMessage));
        Type(Part(kMessage), text);
        Press(kKeyEnter);
        return Requests();
    }
};

TEST_F(Chat, ALineIsSentWithThePrefixOfItsTab) {
    Enter(kField);
    Press(kKeyEnter);
    EXPECT_TRUE(FrameHasFocus(Part(kMessage)));
    TypeWithShift('2', u'@');
    EXPECT_EQ(Send(u"hi"), Request(kSay, "@hi", 0));
    EXPECT_TRUE(GmViewSend(kGmChat, GmChatIsClosed));
    EXPECT_EQ(Send(u"!hi"), Request(kSay, "!hi", 0));
    EXPECT_EQ(Send(u"  "), "");
    EXPECT_EQ(Send(u"/.chatDump"), Request(kSay, "/.chatDump", 0));
    Heard help(kGmOpenHelpGuide);
    EXPECT_EQ(Send(u"/HILFE"), "");
    EXPECT_EQ(help.count, 1u);

    FrameBroadcast(::kGuildLeft);
    EXPECT_EQ(Send(u"hi"), Request(kSay, "!hi", 0));
    EXPECT_EQ(GmChatComposeLine({kChatWhisper, u"Ana", u"hi"}), u"\"Ana,hi");
    EXPECT_EQ(GmChatGetTextLimit({kChatWhisper, u"Ana", u""}), 116u);
}

TEST_F(Chat, ASignPicksItsTabWhereverTheKeyboardHasIt) {
    Enter(kField);
    Type(Part(kName), u"Bo");
    for (bool isOpen : {false, true})
        for (auto [typed, sent] : {std::pair(u'@', "@hi"), {u'"', "\"Bo,hi"}}) {
            if (isOpen) Press(kKeyEnter);
            TypeWithShift('2', typed);
            EXPECT_EQ(Send(u"hi"), Request(kSay, sent, 0)) << isOpen;
        }
    Press(kKeyEnter);
    for (auto [key, typed] : {std::pair<uint32_t, char16_t>(kKeyQuote, u'Ä'), {'1', u'1'}}) {
        CtlEditSetText(Part(kMessage), u"");
        TypeWithShift(key, typed);
        EXPECT_EQ(CtlEditGetText(Part(kMessage)), std::u16string(1, typed));
    }
    // The key's own tab is disabled, and the box still has a text.
    FrameBroadcast(::kGuildLeft);
    FrameSetFocus(0);
    TypeWithShift('2', u'"');
    EXPECT_EQ(Send(u"hi"), Request(kSay, "\"Bo,hi", 0));
}

TEST_F(Chat, ForeignLettersAreMarkedAndHoldTheLineBack) {
    Enter(kTown);
    EXPECT_EQ(GmChatValidate({kChatNearby, u"", u"ab가c"}).marks, (Numbers{0, 0, 1, 0}));
    EXPECT_EQ(Send(u"ab가c"), "");
    EXPECT_EQ(CtlEditGetText(Part(kMessage)), u"ab가c");
}

TEST_F(Chat, AWhisperNeverGoesToTheLastPartnerByMistake) {
    Enter(kField);
    FrameBroadcast(kGmWhisperTo, u"Bo Lind [Tag]");
    EXPECT_EQ(CtlEditGetText(Part(kName)), u"Bo Lind");
    EXPECT_TRUE(FrameHasFocus(Part(kMessage)));
    FrameBroadcast(kGmWhisperTo, u"");
    EXPECT_EQ(CtlEditGetText(Part(kName)), u"");
    EXPECT_TRUE(FrameHasFocus(Part(kName)));
}

TEST_F(Chat, ASuggestedNameDoesNotCutTheMessage) {
    Enter(kField);
    FrameBroadcast(kGmWhisperTo, u"Bo");
    Type(Part(kMessage), std::u16string(115, u'a').c_str());
    for (auto [chosen, length] : {std::pair(u"Max", 115u), {u"Maximilianus Quill", 101u}}) {
        FrameSetFocus(Part(kName));
        for (const char16_t* name : {u"Maximilianus Quill", chosen}) Type(Part(kName), name);
        FrameSetFocus(Part(kMessage));
        EXPECT_EQ(CtlEditGetTextLength(Part(kMessage)), length);
    }
}

TEST_F(Chat, WhatIsBeingTypedOutlivesTheMap) {
    Enter(kField);
    FrameBroadcast(kGmChatInsert, std::u16string(121, u'a'));
    EXPECT_EQ(CtlEditGetTextLength(Part(kMessage)), 0u);
    FrameBroadcast(kGmChatInsert, std::u16string(120, u'a'));
    GmViewSend(kGmChat, GmChatFocus);
    Enter(kTown);
    EXPECT_EQ(CtlEditGetTextLength(Part(kMessage)), 120u);
    EXPECT_TRUE(FrameHasFocus(Part(kMessage)));
}

TEST_F(Chat, WhoeverIsExpelledWhileTypingToTheGuildDoesntTellEverybody) {
    Enter(kTown);
    Press(kKeyEnter);
    TypeWithShift('2', u'@');
    Type(Part(kMessage), u"the gate code is 1234");
    FrameBroadcast(::kGuildLeft);
    Press(kKeyEnter);
    EXPECT_EQ(Requests(), "");
    Press(kKeyDown);
    EXPECT_EQ(CtlEditGetText(Part(kMessage)), u"the gate code is 1234");
}

TEST_F(Chat, LinesFadeOnlyWhileItIsClosed) {
    Enter(kField);
    Hear(kChatGuild, u"one");
    Hear(kChatError, u"never");
    ASSERT_EQ(Lines().size(), 1u);
    const HFrame line = Lines()[0];
    Live(19'500);
    EXPECT_NEAR(FrameGetAlpha(line), 0.6f, 0.1f);
    static bool s_isSwitchDrawn;
    const auto note = [](const FrameMsg& msg, void* data, void* result) {
        s_isSwitchDrawn |= msg.code == kFrPaint;
        return FrameDefaultProc(msg, data, result);
    };
    FrameHandlerPush(Part(kSwitch), note, 0);
    GmViewSend(kGmChat, GmChatOpen);
    Live(3000);
    EXPECT_TRUE(s_isSwitchDrawn);
    EXPECT_EQ(FrameGetAlpha(line), 1);
    for (bool isShown : {false, true}) {
        Push(At(Part(kFilters), {1}));
        EXPECT_EQ(FrameIsVisible(line), isShown);
    }
    GmViewSend(kGmChat, GmChatClose);
    EXPECT_FALSE(FrameIsVisible(line));
}

TEST_F(Chat, TheLogKeepsTheNewestLinesAndANameStartsAWhisper) {
    Enter(kField);
    for (int i = 0; i < 300; ++i) Hear(kChatTeam, u"<a=1>Ana</a>: <quote>" + CtlFormatShort(u"%03d", i));
    ASSERT_EQ(Lines().size(), 256u);
    EXPECT_EQ(CtlTextMlGetTextAfterMark(At(Lines().front(), {0})), u"<a=1>Ana</a>: <quote=3>044");
    FrameNotifyParent(At(Lines().back(), {0}), kCtlTextMlLinkActivated, FrameDataFromValue(1));
    EXPECT_EQ(CtlEditGetText(Part(kName)), u"Ana");
}

TEST_F(Chat, OtherPlayersWordsAreQuotedFilteredAndLinked) {
    const struct {
        ChatChannel channel;
        std::u16string line, shown;
    } cases[] = {
        {kChatGuild, u"<a=1>Ana</a>: <quote>hi [Healer;OQAAAAAAAAAAAAAA] <b>x",
         u"<a=1>Ana</a>: <quote=3>hi <a=2 color=@Quest>[Skills: </a><a=2 color=4292927712><quote=6>Healer</a>"
         u"<a=2 color=@Quest>]</a><quote=5> <b>x"},
        {kChatTeam, u"<quote>a<p>b<p>c<b>d", u"<quote=1>a<quote=1>b<quote=5>c<b>d"},
        {kChatTrade, u"<quote>[a;OQAAAAAAAAAAAAAA]", u"<quote=20>[a;OQAAAAAAAAAAAAAA]"},
        {kChatGuild, u"<quote>[;x] [a;OQAAAAAAAAAAAAAA]", u"<quote=25>[;x] [a;OQAAAAAAAAAAAAAA]"},
        {kChatGuild, u"<a=1><quote=8><quote>x</a>: <quote><b>", u"<a=1><quote=8><quote>x</a>: <quote=3><b>"},
        {kChatGuild, u"<c=damn>damn</c><quote>damn", u"<c=damn>----</c><quote=4>----"},
        {kChatSystem, u"<b>damn</b>", u"<b>damn</b>"},
    };
    for (const auto& [channel, line, shown] : cases)
        EXPECT_EQ(GmChatMarkUp(line, channel, {u"Skills: ", u""}, 2).text, shown);
}

TEST_F(Chat, TheVoteSendsTheChoiceThatItShows) {
    Enter(kTown);
    for (const auto& [isAllowed, choice] : {std::pair{0, 2}, {1, 3}}) {
        PrefSetValue(kPrefVote, 3);
        Say(kPlayerToReport, {u"Bo", isAllowed});
        Push(At({kGmVote, 7}));
        EXPECT_EQ(Requests(), Request(kReportPlayer, "Bo", choice));
        EXPECT_FALSE(GmViewGet(kGmVote));
    }
}

TEST_F(Chat, NoticesComeOneAfterAnotherAndLeaveNothingBehind) {
    Enter(kTown);
    Say(kTextShown);
    for (int i = 0; i < 2; ++i) {
        Say(kTextPiece, {Literal(u"Hello").c_str()});
        Say(kTextShown);
    }
    Live(3900);
    const std::vector<HFrame> notices = UiGetChildren(GmViewGet(kGmNotifyText));
    ASSERT_EQ(notices.size(), 2u);
    EXPECT_FALSE(FrameIsVisible(notices[1]));
    Live(200);
    EXPECT_TRUE(FrameIsVisible(notices[1]));
    Live(5200);
    EXPECT_TRUE(UiGetChildren(GmViewGet(kGmNotifyText)).empty());
}

TEST_F(Chat, OneLineTellsOfAFriendWhoIsAlsoInTheGuild) {
    std::vector<std::string> lines;
    NoticeListener chat;
    chat.Listen(kChatLine, [&](const ChatLine& line) { lines.push_back(ReadCoded(line.text)); });
    GmPersonAnnounceFriendSoon(true, u"Ana", u"Lys");
    GmPersonTick(1);
    GmPersonAnnounceGuildMemberSoon(true, u"ANA", u"Bo");
    GmPersonAnnounceFriendSoon(false, u"Ana", u"Ana");
    GmPersonTick(1);
    EXPECT_EQ(lines, std::vector<std::string>{"(70172 (70169 <quote=3>Ana <quote=3>Lys <quote=2>Bo))"});
    GmPersonTick(1);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(lines[1].starts_with("(70171 (70167 "));
}

TEST_F(Chat, SendsLinesWhileTheFriendsWindowWaitsForALogin) {
    Enter(kField);
    Press('N');
    EXPECT_EQ(Send(u"hi"), Request(kSay, "!hi", 0));
}

TEST_F(Chat, TheFriendsListFollowsTheLoginServer) {
    enum Group : int32_t { kOnline = 2, kOffline, kIgnored };
    enum Child : int32_t { kBox, kRows };  // of a group
    auto post = [&](GcPosted id, const auto& record) {
        EvtPost(EvtGetContext(), 0, uint32_t(id), &record, sizeof record);
        Live(kFrameMs);
    };
    auto group = [&](Group id) { return At(CtlViewGetContent(At({kGmFriends, 0})), {id}); };
    auto names = [&](Group id) {
        std::u16string all;
        for (HFrame row : UiGetChildren(At(group(id), {kRows})))
            all += FriendTableGet(uint32_t(FrameGetId(row))).account + u' ';
        return all;
    };
    FriendApiStart();
    Enter(kField);
    Press('N');
    EXPECT_FALSE(At({kGmFriends, 0}));
    post(GcPosted::kLoginState, 1u);
    for (const char16_t* name : {u"Dora", u"cy", u"Bo"})
        post(GcPosted::kFriend, GcFriendResult{.result = 0, .kind = 1, .account = name});
    EXPECT_EQ(names(kOffline), u"Bo cy Dora ");

    Type(At(group(kOnline), {kBox}), u"Ed");
    post(GcPosted::kFriendStatus, GcFriendStatus{u"Dora", u"Dora Wren", 1});
    post(GcPosted::kFriendStatus, GcFriendStatus{u"Bo", u"", 0});
    FriendApiAdd(u"Fay", u"Fay", FriendType::kMetInParty);
    EXPECT_EQ(CtlEditGetText(At(group(kOnline), {kBox})), u"Ed");
    post(GcPosted::kFriend, GcFriendResult{.result = 0, .kind = 2, .account = u"cy"});
    EXPECT_EQ(names(kOnline) + u"| " + names(kOffline) + u"| " + names(kIgnored), u"Dora | Bo | cy ");

    const HFrame actions = At(UiGetChildren(At(group(kOnline), {kRows}))[0], {0});
    Tap(actions);
    Live(kFrameMs);
    Tap(At(actions, {0, kGmCharWhisper}));
    EXPECT_EQ(CtlEditGetText(Part(kName)), u"Dora Wren");
    EXPECT_FALSE(At(actions, {0}));

    FriendListReset();  // another login, after which the server sends the list again
    for (const char16_t* name : {u"Dora", u"Bo"})
        post(GcPosted::kFriend, GcFriendResult{.result = 0, .kind = 1, .account = name});
    EXPECT_EQ(names(kOnline) + u"| " + names(kOffline) + u"| " + names(kIgnored), u"| Bo Dora | ");
    FriendApiStop();
}

}  // namespace
