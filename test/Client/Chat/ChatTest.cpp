#include <gtest/gtest.h>

#include "Client/Account/Friend.h"
#include "Client/Chat/Chat.h"
#include "Net/Client/GcFriend.h"
#include "Settings/Pref.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Notices.h"
#include "test/Client/UserFiles.h"
#include "test/Engine/Text/TextFiles.h"

namespace {

using namespace GameMessages;

std::u16string Numbered(uint32_t number) { return {u'n', char16_t(0x200 + number)}; }
CodedString Plain(const std::u16string& words) { return TextEncodeFormat(8, {{kStr1, words.c_str()}}); }

class Chat : public testing::Test {
protected:
    Chat() {
        PrefsResetRemote();
        FriendApiStart();
        CtChatLogCreate();
        CtChatEditStartNameUpdates();
    }
    ~Chat() override {
        CtChatEditClear();
        CtChatLogDestroy();
        FriendApiStop();
    }

    template <class Record>
    ChatLines Post(GcPosted id, const Record& record, size_t size = sizeof(Record)) {
        EvtPost(EvtGetContext(), 0, uint32_t(id), &record, uint32_t(size));
        world.Pass(10);
        return chat.Take();
    }
    ChatLines Whisper(const char16_t* sender, const char16_t* text = u"hi") {
        return Post(GcPosted::kWhisper, GcWhisper{0, sender, text}, offsetof(GcWhisper, text) + StrBytesW(text));
    }
    void JoinParty(uint32_t player, std::u16string_view name) {
        world.Tell(
            Message(kPlayerDescribed).U32(player).U32(player).U32(0x100000).U8(0).U32(0).U32(0).CountedText(name));
        for (const Bytes& message : {Message(kPartyBegins).U16(1), Message(kPartyPlayer).U16(1).U16(player).U8(0),
                                     Message(kPartyComplete).U16(1), Message(kOwnParty).U16(1).U8(0)})
            world.Tell(message);
    }
    static std::u16string NameList(std::initializer_list<std::u16string> names) {
        std::u16string list;
        for (const std::u16string& name : names) list.append(Plain(name)).push_back(0);
        return list;
    }

    UserFiles files;
    GameWorld world;
    ChatTrail chat;
};

TEST_F(Chat, ALongLineIsCutWhenItIsSent) {
    CommCliSendText(std::u16string(200, 'x').c_str(), 5);
    EXPECT_EQ(world.Sent(), Hex(Message(kSay).CountedText(std::u16string(137, 'x')).U32(5)));
}

TEST_F(Chat, ABrokenLineIsNotShown) {
    CommCliShowCodedText(kChatNearby, u"\x0108\x0107 never closed");
    CommCliShowCodedText(200, TextEncodeId(3));
    EXPECT_EQ(chat.Take(), ChatLines{});
}

TEST_F(Chat, AWhispersBracketsAreNoMarkup) {
    EXPECT_EQ(Whisper(u"Ana", u"hi [x]"), (ChatLines{{14,
                                                      u"\x076D\x0107"
                                                      u"Ana\x0001\x0108hi \\[x\\]\x0001"}}));
    EXPECT_EQ(std::u16string(CtChatEditGetLastPartner()), u"Ana");
}

TEST_F(Chat, StrangersCanBeKeptFromWhispering) {
    PrefSetFlag(kPrefOnlyFriendsWhisper, true);
    JoinParty(3, u"Ana");
    Post(GcPosted::kFriend, GcFriendResult{.kind = 1, .character = u"Bo Two", .account = u"Bo"});
    Post(GcPosted::kFriend, GcFriendResult{.kind = 2, .account = u"Ignored"});
    FriendApiAdd(u"Cy", u"Cy", FriendType::kMetInParty);
    FriendApiAdd(u"Trader", u"Trader", FriendType::kTradePartner);
    for (auto known : {u"Ana", u"Bo Two", u"Cy"}) EXPECT_EQ(Whisper(known).size(), 1u);
    for (auto other : {u"Ignored", u"Trader", u"Nobody"}) EXPECT_EQ(Whisper(other).size(), 0u);
}

TEST_F(Chat, TheSenderHearsWhatBecameOfAWhisper) {
    auto result = [&](uint32_t code, const char16_t* name) {
        return Post(GcPosted::kChatResult, GcChatResult{code, 0, name, u"hi"});
    };
    EXPECT_EQ(result(118, u"Ana").size(), 2u);
    const ChatLines refused = result(23, u"Bo");
    EXPECT_EQ(refused, (ChatLines{{10, TextEncodeFormat(501, {{kNum1, 0}, {kStr1, u"Bo"}, {kStr2, u"hi"}})}}));
    EXPECT_EQ(result(9999, u"Cy"), ChatLines{});
    EXPECT_EQ(std::u16string(CtChatEditGetLastPartner()), u"Ana");
    EXPECT_EQ(Post(GcPosted::kTextRecordsLeft, 29u).size(), 1u);
    EXPECT_EQ(Post(GcPosted::kTextRecordsLeft, 30u).size(), 2u);
}

TEST_F(Chat, CompletionOffersPlayersWhoAreOnline) {
    NoticeTrail trail;
    JoinParty(3, u"Ana Lys (2)");
    for (auto [name, state] : {std::pair(u"Cy", 1), {u"Di", 0}})
        world.Tell(Message(kGuildMember)
                       .CountedText(u"of " + std::u16string(name))
                       .CountedText(name)
                       .Zeros(16)
                       .U32(state)
                       .U8(3));
    Post(GcPosted::kFriend, GcFriendResult{.kind = 1, .account = u"Bo"});
    EXPECT_EQ(CtChatEditGetRecentNames(), NameList({u"Cy"}));
    Post(GcPosted::kFriendStatus, GcFriendStatus{u"Bo", u"Bo Two", 3});
    world.Tell(Message(kPartyPlayerIsPresent).U16(1).U16(3));
    CtChatEditAddPartner(u"Eve");
    EXPECT_EQ(CtChatEditGetRecentNames(), NameList({u"Eve", u"Ana Lys", u"Bo Two", u"Cy"}));
    trail.Take();
    CtChatEditRebuildNames();
    EXPECT_EQ(trail.Take(), Notices{});
}

TEST_F(Chat, TheLastEightPartnersAreKept) {
    for (auto name : {u"a", u"b", u"c", u"d", u"e", u"f", u"g", u"h", u"c", u"i"}) CtChatEditAddPartner(name);
    CtChatEditStartNameUpdates();
    EXPECT_EQ(CtChatEditGetRecentNames(), NameList({u"i", u"c", u"h", u"g", u"f", u"e", u"d", u"b"}));
    EXPECT_EQ(CtChatEditGetUnsentName().text, u"");
}

TEST_F(Chat, TheLastFiftyLinesCanBeBroughtBack) {
    for (uint32_t line = 0; line <= 50; ++line)
        for (int twice = 0; twice < 2; ++twice) CtChatEditHistoryAdd(Numbered(line));
    EXPECT_EQ(CtChatEditHistoryNewer(), nullptr);
    for (uint32_t line = 50; line >= 1; --line) ASSERT_EQ(CtChatEditHistoryOlder(), Numbered(line));
    EXPECT_EQ(CtChatEditHistoryOlder(), nullptr);
    EXPECT_EQ(CtChatEditHistoryNewer(), Numbered(2));
    CtChatEditHistoryReset();
    EXPECT_EQ(CtChatEditHistoryOlder(), Numbered(50));
}

TEST_F(Chat, TheLogKeepsTheLastLinesWithoutErrors) {
    for (uint32_t line = 0; line <= 256; ++line) CtChatLogAdd(Plain(Numbered(line)), kChatNearby);
    CtChatLogAdd(Plain(u"error"), kChatError);
    uint32_t cursor = 0;
    for (uint32_t line = 1; line <= 256; ++line) ASSERT_EQ(CtChatLogNext(cursor)->text, Plain(Numbered(line)));
    EXPECT_EQ(CtChatLogNext(cursor), nullptr);
}

TEST_F(Chat, ADumpOmitsHiddenLinesAndOverwritesNoOther) {
    TextFiles texts;
    TextFiles::Put(0, {{2, u"\n"}, {8, u"%str1%"}});
    PrefSetFlag(kPrefHideTeamChat, true);
    PrefSetFlag(kPrefHideNearbyChat, false);
    CtChatLogAdd(Plain(u"a"), kChatNearby);
    CtChatLogAdd(Plain(u"b"), kChatAllies);
    auto dump = [&] {
        ChatLines told;
        CtChatLogDump();
        TextFiles::Wait([&] {
            if (told.empty()) told = chat.Take();
            return !told.empty();
        });
        return told.at(0).second;
    };

    files.Write("ChatDumps/qm007.txt", "");
    dump();
    EXPECT_EQ(files.Read("ChatDumps/qm008.txt"), Bytes().Text(u"a\r\n\r\n").U16(0).ToString());
    files.Write("ChatDumps/qm999.txt", "");
    dump();
    EXPECT_TRUE(files.Has("ChatDumps/qm000.txt"));
    for (int number = 1000; number < 2000; ++number)
        files.Write("ChatDumps/qm" + std::to_string(number).substr(1) + ".txt", "");
    EXPECT_TRUE(dump().starts_with(TextEncodeId(37651)));
}

TEST(CtApi, ANameEndsBeforeItsBrackets) {
    for (auto [text, name] : {std::pair(u"Ana Lys [LK] x", u"Ana Lys"),
                              {u" a(b) (c)", u" a(b)"},
                              {u"(x)", u""},
                              {u"Abcdefghijk", u"Abcdefghi"}})
        EXPECT_EQ(CtApiCopyUntilBracket(text, 10), name);
}

}  // namespace
