#include <gtest/gtest.h>

#include "Client/Account/AcctCli.h"
#include "Client/Account/Friend.h"
#include "Net/Client/GcFriend.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Notices.h"
#include "test/Client/ServerMessage.h"

namespace {

using namespace GameMessages;

class Account : public testing::Test {
protected:
    Notices Tell(std::initializer_list<Bytes> messages) {
        for (const Bytes& message : messages) EXPECT_TRUE(world.Tell(message));
        return trail.Take();
    }
    static Numbers Set(const BitArray& bits) {
        Numbers set;
        for (uint32_t bit = bits.FindNext(0); bit != kNoBit; bit = bits.FindNext(bit + 1)) set.push_back(bit);
        return set;
    }

    GameWorld world;
    NoticeTrail trail;
};

TEST_F(Account, FeaturesLastForOneMap) {
    EXPECT_EQ(Tell({Message(kAccountFeature).U16(7).U16(2).U16(5), Message(kAccountFeature).U16(3).U16(5).U16(2)}),
              (Notices{kAccountFeatureChanged, kAccountFeatureChanged}));
    EXPECT_EQ((Numbers{AcctCliFeatureGetFree(7), AcctCliFeatureGetFree(3), AcctCliFeatureGetAmount(3)}),
              (Numbers{0, 3, 5}));
    ServiceResetMapState();
    EXPECT_EQ(AcctCliFeatureGetAmount(3), 0u);
}

TEST_F(Account, QuietUnlocksSendNoNotice) {
    auto hero = [](uint32_t id, bool isQuiet) { return Message(kHeroUnlocked).U8(id).U8(0).U32(1).U32(2).U8(isQuiet); };
    auto skill = [](uint32_t id, bool isQuiet) { return Message(kSkillUnlocked).U16(id).U8(isQuiet); };
    EXPECT_EQ(Tell({Message(kHeroesUnlocked).U16(1).U32(0b110), hero(5, false), hero(37, true), hero(38, false),
                    Message(kHeroLocked).U8(1), Message(kHeroLocked).U8(255)}),
              (Notices{kAccountHeroesTold, kAccountHeroUnlocked, kAccountHeroLocked, kAccountHeroLocked}));
    EXPECT_EQ(Tell({skill(9, true), Message(kSkillsUnlocked).U16(2).U32(0).U32(3), skill(3409, false),
                    skill(3410, false), Message(kSkillLocked).U16(32)}),
              (Notices{kAccountSkillsTold, kAccountSkillUnlocked, kAccountSkillLocked}));
    ServiceResetMapState();
    EXPECT_EQ(Set(AcctCliHeroUnlockBits()), (Numbers{2, 5, 37}));
    EXPECT_EQ(Set(AcctCliSkillUnlockBits()), (Numbers{33, 3409}));
}

TEST_F(Account, AListOfUpgradesCountsOnceItIsComplete) {
    auto arriving = [](uint32_t id) { return Message(kUpgradeListed).U16(id).U8(1).U32(0); };
    EXPECT_EQ(Tell({Message(kUpgradeUnlocked).U16(1).U8(0).U8(0), Message(kUpgradeUnlocked).U16(390).U8(0).U8(0),
                    arriving(9), arriving(4), arriving(9), arriving(65535)}),
              Notices{kAccountUpgradeUnlocked});
    EXPECT_EQ(Set(AcctCliUpgradeUnlockBits()), Numbers{1});
    EXPECT_FALSE(AcctCliUpgradeListReady());
    EXPECT_EQ(Tell({Message(kUpgradesComplete), Message(kUpgradeLocked).U16(9), Message(kUpgradeLocked).U16(9)}),
              (Notices{kAccountUpgradesTold, kAccountUpgradeLocked}));
    EXPECT_EQ(Set(AcctCliUpgradeUnlockBits()), Numbers{4});
    EXPECT_TRUE(AcctCliUpgradeListReady());

    Tell({arriving(5)});
    ServiceResetMapState();
    Tell({Message(kUpgradesComplete)});
    EXPECT_EQ(Set(AcctCliUpgradeUnlockBits()), Numbers{});
}

class Friends : public Account {
protected:
    Friends() { FriendApiStart(); }
    ~Friends() override { FriendApiStop(); }

    template <class Record>
    Notices Post(GcPosted id, const Record& record) {
        EvtPost(EvtGetContext(), 0, uint32_t(id), &record, sizeof record);
        world.Pass(10);
        return trail.Take();
    }
    Notices Result(uint32_t type, const char16_t* account, uint32_t result = 0) {
        return Post(GcPosted::kFriend, GcFriendResult{.result = result, .kind = type, .account = account});
    }
};

TEST_F(Friends, FollowTheLoginServer) {
    EXPECT_EQ(Result(1, u"Dora"), Notices{kFriendAdded});
    const Friend& dora = *FriendTableFindByName(u"Dora");
    EXPECT_FALSE(dora.IsOnline());

    Heard changed(kFriendChanged);
    Post(GcPosted::kFriendStatus, GcFriendStatus{u"Dora", u"Dora Wren", 2});
    for (uint32_t map : {55, 877}) Post(GcPosted::kFriendValue, GcFriendValue{u"Dora", map});
    EXPECT_TRUE(dora.IsOnline());
    EXPECT_EQ(dora.map, 55u);
    EXPECT_EQ(changed.records.at(0).oldStatus, FriendStatus::kUnknown);

    EXPECT_EQ(Result(2, u"Dora"), Notices{kFriendChanged});
    EXPECT_TRUE(FriendIsIgnored(u"Dora Wren"));
    EXPECT_EQ(dora.map, 0u);
    EXPECT_EQ(Result(3, u"Bo"), Notices{});
    EXPECT_EQ(Result(0, u"Bo"), Notices{});
    EXPECT_EQ(Result(0, u"Dora"), Notices{kFriendRemoved});
    EXPECT_EQ(FriendTableCount(FriendType::kIgnored), 0u);

    Post(GcPosted::kFriendStatus, GcFriendStatus{u"Bo", u"Bo Lind", 1});  // arrives before the server's answer
    Post(GcPosted::kFriendValue, GcFriendValue{u"Bo", 55});
    Result(1, u"Bo");
    EXPECT_TRUE(FriendTableFindByName(u"Bo Lind")->IsOnline());
    EXPECT_EQ(FriendTableFindByName(u"Bo Lind")->map, 55u);
}

TEST_F(Friends, CountAsOnlineOnlyUntilTheLoginServerIsLost) {
    Result(1, u"Dora");
    const Friend& dora = *FriendTableFindByAccount(u"Dora");
    auto getStatusAfterLoss = [&](uint32_t status) {
        Post(GcPosted::kFriendStatus, GcFriendStatus{u"Dora", u"Dora Wren", status});
        Post(GcPosted::kLoginState, uint32_t(0));
        return dora.status;
    };
    EXPECT_EQ(getStatusAfterLoss(1), FriendStatus::kUnknown);
    EXPECT_EQ(getStatusAfterLoss(0), FriendStatus::kOffline) << "otherwise, the chat wouldn't announce her return";
}

TEST_F(Friends, AFailedRequestIsReportedInTheChat) {
    ChatTrail chat;
    EXPECT_EQ(Result(1, u"Bo", 91), (Notices{kChatLine, kFriendRequestFailed}));
    EXPECT_EQ(chat.Take(), (ChatLines{{7, TextEncodeFormat(502, {{kStr1, u"Bo"}})}}));
    EXPECT_EQ(Result(1, u"Bo", kGcCancelled), Notices{kFriendRequestFailed});
}

TEST_F(Friends, AListThatWasFullOnceTakesNewEntriesAgain) {
    constexpr int kMost = 4096;
    auto name = [](int number) { return std::u16string(1, char16_t(0x4E00 + number)); };
    FriendApiAdd(u"Cy", u"Cy", FriendType::kMetInParty);
    for (int i = 0; i <= kMost; ++i) Result(1, name(i).c_str());
    EXPECT_EQ(FriendTableCount(FriendType::kFriend), uint32_t(kMost));
    Result(0, name(0).c_str());
    EXPECT_EQ(Result(1, u"Dora"), Notices{kFriendAdded});
}

TEST_F(Friends, PlayersMetInTheGameAreListedWithoutAServer) {
    const Friend* bo = FriendApiAdd(u"Bo", u"Bo", FriendType::kMetInParty);
    EXPECT_EQ(FriendApiAdd(u"Bo Two", u"Bo", FriendType::kTradePartner), bo);
    EXPECT_EQ(FriendApiAdd(u"", u"", FriendType::kMetInParty), nullptr);
    const uint32_t index = bo->index;
    FriendApiAdd(u"Cy", u"Cy", FriendType::kMetInParty);
    FriendApiRemove(index);
    EXPECT_EQ(FriendApiAdd(u"Di", u"Di", FriendType::kMetInParty)->index, index);
    EXPECT_EQ(trail.Take(), (Notices{kFriendAdded, kFriendAdded, kFriendRemoved, kFriendAdded}));
}

}  // namespace
