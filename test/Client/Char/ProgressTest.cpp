#include <gtest/gtest.h>

#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/ChatLine.h"
#include "test/Client/InMap.h"
#include "test/Client/NotingViews.h"

namespace {

class Progress : public ::testing::Test, public InMap {};

TEST_F(Progress, QuestsKeepTheirFlagsAndAskForMissingMarkers) {
    Heard added(kChCliQuestAdded), shown(kChCliQuestCurrentShown);
    Say(kQuestToFollow, {1, 10.f, 20.f, 0, 55, 4});
    Say(kQuestToFollow, {1, 10.f, 20.f, 0, 55, 8});
    EXPECT_EQ(added.records.back().flags, 8u);
    EXPECT_EQ(ChCliGetCurrentQuest()->flags, 4u);
    Say(kQuestSecondDetail, {1, u"b"});
    EXPECT_FALSE(ChCliQuestGetDetails(1));
    Say(kQuestDetails, {1, u"a", u"c"});
    EXPECT_EQ(ChCliQuestGetDetails(1)->challengeText2, u"c");

    Say(kQuestAdded, {2});
    ChCliQuestSetCurrent(2);
    Say(kQuestMarkerCorrected, {1, 30.f, 40.f, 0, 55});
    EXPECT_TRUE(shown.records.empty());
    ChCliQuestSetCurrent(1);
    EXPECT_EQ(shown.records.at(0).marker, (AgLocation{30, 40}));
    EXPECT_EQ(Sent(),
              Hex(Message(GameMessages::kFollowQuest).U32(2).U8(1).U16(GameMessages::kFollowQuest).U32(1).U8(0)));
    Say(kQuestMarkedDone, {1});
    EXPECT_FALSE(ChCliGetCurrentQuest());
}

TEST_F(Progress, ObjectivesCanBeListedWhateverTheirIds) {
    for (uint32_t id : {~0u, 7u, 0u}) Say(kObjectiveAdded, {id, 0, u"\x0200"});
    std::vector<uint32_t> ids;
    for (uint32_t cursor = 0; ids.size() < 3;)
        if (const ChCliObjective* objective = ChCliNoteEnumNext(cursor))
            ids.push_back(objective->id);
        else
            break;
    EXPECT_EQ(ids, (std::vector<uint32_t>{0, 7}));
}

TEST_F(Progress, BalancesChangeTogetherOnceTheViewsHaveShownWhy) {
    NotingViews views;
    Heard changed(kChCliBalanceChanged);
    Heard lines(kChatLine);
    Say(kBalances, {5, 6});
    for (auto [balance, change] : {std::pair{9, 1}, {0, 100}, {0, 20}, {1, -2}, {3, 0}})
        Say(kBalanceChange, {balance, change});
    EXPECT_EQ(views.Take(), "Experience 2; Experience 2; StandingGain 2; ");
    EXPECT_EQ(ChCliGetPointBalance(0), 5);
    ASSERT_EQ(views.deferred.size(), 1u);
    views.deferred[0]();
    EXPECT_EQ(changed.records, (Numbers{0, 1, 9}));
    EXPECT_EQ(ChCliGetPointBalance(0), 125);
    EXPECT_EQ(lines.records.size(), 1u);
}

TEST_F(Progress, TheExploredAreaIsUnpackedAndGrowsUpToItsEdges) {
    Say(kExploredGridBegins, {32, 16, 6});
    Say(kExploredGridPiece, {Numbers{0x03050004}});
    Say(kExploredGridPiece, {Numbers{0x0000F9FF}});
    Say(kCellExplored, {0, 0});
    Say(kCellExplored, {31, 15});
    Say(kCellExplored, {32, 3});
    Numbers expected(16);
    expected[0] = 0xE3;
    expected[1] = 0x3;
    expected[14] = expected[15] = 0xC0000000;
    EXPECT_EQ(Numbers(ChCliGetGridBits().begin(), ChCliGetGridBits().end()), expected);

    // In the first strip of the map, a run of 300 cells ends inside a word. The second strip claims more bytes than
    // there are.
    Say(kExploredGridBegins, {32, 32, 9});
    Say(kExploredGridPiece, {Numbers{0xFF000003, 0x2000632D, 0x20}});
    expected.assign(32, 0);
    std::fill_n(expected.begin(), 9, ~0u);
    expected[17] = ~0u;
    EXPECT_EQ(Numbers(ChCliGetGridBits().begin(), ChCliGetGridBits().end()), expected);
}

TEST_F(Progress, ScoresFillTheColumnsOfTheirMask) {
    using Cells = std::vector<int32_t>;
    Say(kScoreValues, {Numbers{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}});
    Say(kScoreTable, {2, 5});
    Say(kScoreValues, {Numbers{0, 0, 0}});
    Say(kScoreRow, {3, 1});  // ignored, because row 2 comes next
    Say(kScoreValues, {Numbers{13, 14, 15}});
    Say(kScoreRow, {2, 1});
    EXPECT_EQ(ChCliScoreColumnGet(0, 0), (Cells{1, 4, 13}));
    EXPECT_EQ(ChCliScoreColumnGet(2, 2), (Cells{9, 12}));
    uint32_t cursor = 1;
    EXPECT_EQ(ChCliScoreColumnEnumNext(cursor), 2u);
}

}  // namespace
