#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Tournaments/AtnParts.h"
#include "test/Ui/Game/Windows.h"

namespace {

std::string Place(const std::vector<MsTournamentRow>& parties, AtnGroup group, AtnSort sort) {
    std::string text;
    for (const AtnPartyListEntry& place : AtnSortParties(parties, group, sort))
        text += std::to_string(place.index) + "abcd-"[place.slot] + " ";
    return text;
}

TEST(TournamentParties, StandInPairsThatNameEachOther) {
    std::vector<MsTournamentRow> parties;
    for (int32_t opponent : {3, 2, 1, 0, 0, 6, 5, -1}) parties.push_back({.opponent = opponent, .words = {0, 1, 0}});
    parties[1].state = parties[2].state = 5;
    parties[3].words[1] = parties[7].words[1] = 0;
    EXPECT_EQ(Place(parties, kAtnThisRound, kAtnPaired), "0a 3b 5c 6d 1- 2- 4- ");
    EXPECT_EQ(Place(parties, kAtnStandings, kAtnPaired), "0a 3b 5c 6d 1- 2- 4- 7- ");
    EXPECT_EQ(Place(parties, kAtnThisRound, kAtnPlain), "0- 1- 2- 4- 5- 6- ");
    EXPECT_EQ(Place({{.opponent = 0}, {.opponent = 9}}, kAtnStandings, kAtnPaired), "0- 1- ");
}

class Tournaments : public Windows {
protected:
    static constexpr int32_t kPartiesPage = 0, kListPage = 1;

    Tournaments() { Enter(kTown); }
    // The server's message about a tournament with three lists, in the second of three rounds.
    void Announce(uint32_t id, uint32_t time, uint32_t kind = 0, uint32_t state = 3, uint32_t prize = 0) {
        Say(kTournamentAdded,
            {id, kind, 500, 500, 1000, time, time, time, 0, 0, 3, 0, 2, 3, 0, 0, 0, 0, 0, prize, 0, 0, state});
    }
    static std::string Ids(HFrame list) {
        std::string ids;
        for (HFrame row : UiGetChildren(CtlViewGetContent(list))) ids += std::to_string(FrameGetId(row)) + " ";
        return ids;
    }
    bool ShowsList() const { return FrameIsVisible(At({kGmTournaments, kListPage})); }
    int32_t ShownList() const { return CtlDropListGetSelection(At({kGmTournaments, kPartiesPage, 4})) + 1; }
};

TEST_F(Tournaments, AreListedByTimeWithoutTheBrokenOnes) {
    Say(kTournamentListBegins);
    Announce(1, 3000);
    Announce(3, 2000, 1);
    Announce(2, 2000);
    Announce(0, 1);
    Announce(4, 1, 2);
    Announce(5, 1, 0, 6);
    Announce(6, 1, 0, 1, 32);
    Say(kTournamentListComplete);
    Say(kWindowOpened, {0, 1, 0});
    const HFrame list = At({kGmTournaments, kListPage, 3});
    EXPECT_EQ(Ids(list), "2 3 1 ");
    EXPECT_EQ(CtlFrameListGetSelection(list).id, 2);
    Say(kTournamentRemoved, {2});
    Live(100);
    EXPECT_EQ(Ids(list), "3 1 ");
}

TEST_F(Tournaments, OpenOnThePlayersListThenOnTheLastOneAndAskAgain) {
    Announce(1, 2000);
    Say(kOwnTournament, {1, 2, 4, u"Us"});
    Say(kWindowOpened, {0, 1, 0});
    Push(At({kGmTournaments, kListPage, 1}));
    EXPECT_EQ(ShownList(), 2);
    EXPECT_EQ(SentIds(), Numbers{kListTournamentParties});
    Live(5100);
    EXPECT_EQ(SentIds(), Numbers{kListTournamentParties});

    Say(kTournamentParty, {1, u"Us", u"", 0xFFFF, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1});
    Say(kTournamentPartiesComplete, {1, 2, 1});
    Live(100);
    EXPECT_EQ(Ids(At({kGmTournaments, kPartiesPage, 6, 0})), "1 2 ");

    FrameNotifyParent(At({kGmTournaments, kPartiesPage, 4}), kCtlDropListChosen, FrameDataFromValue(2));
    GmViewCloseWindow(kGmTournaments);
    FrameBroadcast(kGmOpenTournament, 1);
    EXPECT_EQ(ShownList(), 3);
}

TEST_F(Tournaments, ARemovedTournamentLeadsBackToTheListOrClosesTheWindow) {
    Announce(1, 2000);
    Announce(2, 3000);
    FrameBroadcast(kGmOpenTournament, 9);
    EXPECT_TRUE(ShowsList());
    Push(At({kGmTournaments, kListPage, 1}));
    EXPECT_FALSE(ShowsList());
    Say(kTournamentRemoved, {1});
    EXPECT_TRUE(ShowsList());

    FrameBroadcast(kGmOpenTournament, 2);
    Say(kTournamentRemoved, {2});
    EXPECT_FALSE(GmViewGet(kGmTournaments));
}

TEST_F(Tournaments, AFeatBoardShowsOnlyItsOwnEntries) {
    Say(kWindowOpened, {0, 2, 13});
    EXPECT_FALSE(GmViewGet(kGmFeatBoard));
    Say(kWindowOpened, {0, 2, 1});
    EXPECT_EQ(Requests(), Request(kListFeats, 1, 0));
    const HFrame tabs = At({kGmFeatBoard, 1}), list = At(CtlViewGetContent(CtlPageGetPage(tabs, 0)), {1});
    for (int index = 0; index < 4; ++index) Say(kFeat, {1, int(index == 0), 0, index, 50, u"\x0200", 0});
    Say(kFeat, {2, 0, 0, 0, 50, u"\x0200", 0});
    Say(kFeatsComplete, {2, 0});
    Say(kFeat, {1, 0, 3, 0, 50, u"\x0200", 0});
    Say(kFeatsComplete, {1, 3});
    EXPECT_TRUE(CtlFrameListIsEmpty(list));
    Say(kFeatsComplete, {1, 0});
    Live(100);
    EXPECT_EQ(UiGetChildren(list).size(), 4u);
    EXPECT_TRUE(FrameHasTooltip(CtlFrameListGetItem(list, 0)) && !FrameHasTooltip(CtlFrameListGetItem(list, 1)));
    EXPECT_EQ(ReadCoded(CtlTextGetCodedText(At(CtlFrameListGetItem(list, 3), {0})).c_str()), "(27505 4)");

    FrameNotifyParent(tabs, kCtlPagePicked, nullptr);
    EXPECT_EQ(Requests(), "");  // the page is still up to date
}

}  // namespace
