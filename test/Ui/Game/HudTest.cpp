#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Client/Mission/MsCliLists.h"
#include "Client/Party/PyCliEntry.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Widgets/UiSmall.h"
#include "test/Ui/Game/InGame.h"

namespace {

class Hud : public InGame {
protected:
    static HFrame Find(GmChild part, std::initializer_list<int32_t> path) {
        HFrame frame = GmViewGet(part);
        for (int32_t id : path) frame = frame ? FrameGetChild(frame, id) : 0;
        return frame;
    }
    static Vec2 MiddleOf(HFrame frame) {
        const Vec2 size = FrameGetPlacement(frame).size, at = FrameMapPoint(frame, {size.x / 2, size.y / 2}, kFrRoot);
        return {at.x / 1024, at.y / 768};
    }
    void Carry(Vec2 from, Vec2 to) {
        PointAt(from);
        Hold(kLeft);
        for (Vec2 step : {Vec2{from.x + 0.01f, from.y}, to, to}) {
            PointAt(step);
            Live(40);
        }
        Release(kLeft);
        Live(40);
    }
    HFrame OpenMenuAt(GmStartMenuEntry entry) {
        Click(MiddleOf(GmViewGet(kGmStartMenuBar)));
        return Find(kGmStartMenuBar, {0, int32_t(entry)});
    }
};

TEST_F(Hud, OnSmallScreensNoticesLeaveTheChatFree) {
    Enter(kTown);
    Event(EvtType::kWindowSize, EvtWindowSize{800, 600});
    Live(kFrameMs);
    FrameBroadcast(kAccountSkillUnlocked, 1u);
    FrameBroadcast(kChatLine, {kChatError, TextEncodePlain(u"You can't do that yet.")});
    Live(100);
    const FramePlace chat = FrameGetPlacement(GmViewGet(kGmChat));
    for (GmChild notice : {kGmUnlockBlurb, kGmErrorText}) {
        ASSERT_TRUE(GmViewGet(notice));
        const Vec2 corner = FrameGetPlacement(GmViewGet(notice)).position;
        EXPECT_TRUE(corner.x >= chat.position.x + chat.size.x || corner.y >= chat.position.y + chat.size.y) << notice;
    }
}

TEST_F(Hud, TheMenuOpensWhatIsEnabled) {
    Enter(kTown);
    Click(MiddleOf(OpenMenuAt(kGmEntryScoreChart)));
    EXPECT_FALSE(GmViewGet(kGmScoreChart));
    ASSERT_TRUE(Find(kGmStartMenuBar, {0}));
    EXPECT_FALSE(Find(kGmStartMenuBar, {0, kGmEntryLeaveObserving}));

    const Vec2 help = MiddleOf(Find(kGmStartMenuBar, {0, kGmEntryHelp}));
    Click(help);
    EXPECT_TRUE(GmViewGet(kGmHelpGuide));
    EXPECT_FALSE(Find(kGmStartMenuBar, {0}));

    Carry(MiddleOf(GmViewGet(kGmStartMenuBar)), help);  // drags from the button to the entry, without a second click
    EXPECT_FALSE(GmViewGet(kGmHelpGuide));
}

TEST_F(Hud, TheMenuClosesByEscapeAndWithTheInterface) {
    Enter(kField);
    ASSERT_TRUE(OpenMenuAt(kGmEntryHelp));
    Press(kKeyEscape);
    EXPECT_FALSE(Find(kGmStartMenuBar, {0}));
    ASSERT_TRUE(OpenMenuAt(kGmEntryHelp));
    GmViewHideHud(kGmHiddenByCinematic, true);
    EXPECT_FALSE(Find(kGmStartMenuBar, {0}));
}

TEST_F(Hud, AShortcutStaysUntilItIsDroppedOnTheMenu) {
    const GmChild shortcut = GmNth(kGmShortcut, kGmEntryHelp);
    Enter(kTown);
    Carry(MiddleOf(OpenMenuAt(kGmEntryHelp)), {942 / 1024.0f, 32 / 768.0f});
    const PrefWindowRecord stored = PrefGetWindow(uint32_t{kGmPrefShortcut} + kGmEntryHelp);
    EXPECT_TRUE(PrefWindowRecordsEqual(stored, {0x31, 94, 44, 70, 20}));

    Enter(kField);
    ASSERT_TRUE(GmViewGet(shortcut));
    Click(MiddleOf(GmViewGet(shortcut)));
    EXPECT_TRUE(GmViewGet(kGmHelpGuide));
    Carry(MiddleOf(GmViewGet(shortcut)), MiddleOf(GmViewGet(kGmStartMenuBar)));
    EXPECT_FALSE(GmViewGet(shortcut));
    Enter(kTown);
    EXPECT_FALSE(GmViewGet(shortcut));
}

TEST_F(Hud, TheLevelBarKeepsItsButtonUntilThePlayersPointsAreSpent) {
    Arrive(kTown);
    Say(kBalances, {5000, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0});
    ShowView();
    EXPECT_EQ(CtlProgressGetValue(Find(kGmLevelProgress, {1})), 400u);
    EXPECT_EQ(CtlProgressGetMaximum(Find(kGmLevelProgress, {1})), 3200u);
    Say(kBalanceChange, {kBalanceLevel, 1});
    FrameBroadcast(kChCliAttribPointsChanged, {kOwn + 1, 0});
    EXPECT_TRUE(Find(kGmLevelProgress, {0}));
    FrameBroadcast(kChCliAttribPointsChanged, {kOwn, 0});
    EXPECT_FALSE(Find(kGmLevelProgress, {0}));
}

TEST_F(Hud, AFadingBarIsReusedWhenItComesBack) {
    Enter(kField);
    auto add = [&](float value) { Say(kProgressBarAdded, {0, u"", u"", 0, 0, std::bit_cast<uint32_t>(value), 0, 0}); };
    add(0.25f);
    Live(300);
    const HFrame entry = Find(kGmMissionProgress, {0});
    Say(kProgressBarRemoved, {0});
    Live(100);
    add(0.5f);
    Live(500);
    ASSERT_EQ(Find(kGmMissionProgress, {0}), entry);
    EXPECT_EQ(CtlProgressGetValue(FrameGetChild(entry, 0)), 1024u);
    Say(kProgressBarRemoved, {0});
    Live(500);
    EXPECT_FALSE(FrameIsValid(entry));
}

enum StatusLine : int32_t { kPartyLine, kTournamentLine, kClockLine };

TEST_F(Hud, AllThreeStatusLinesFindRoom) {
    Enter(kTown);
    const CodedString text = u"\x0103";
    FrameBroadcast(kPartyStatusLine, {text, true, 60});
    FrameBroadcast(kMsReminder, {text, 7, 1, 45});
    FrameBroadcast(kMsClockShown, {true, false, text});
    Live(100);
    float lowest = 1e9f;
    for (StatusLine line : {kPartyLine, kClockLine, kTournamentLine}) {
        const FramePlace place = FrameGetPlacement(Find(kGmMissionStatus, {0, line}));
        EXPECT_LT(place.position.y + place.size.y, lowest) << line;
        lowest = place.position.y;
    }
    FrameBroadcast(kPartyEnteringChanged, false);
    EXPECT_FALSE(Find(kGmMissionStatus, {0, kPartyLine}));
}

TEST_F(Hud, AnEntryCanBeCancelledAgainIfTheServerRefuses) {
    constexpr uint32_t kNotNow = 2;
    Enter(kTown);
    Say(kMissionEntry, {1, 1, u"\x0103"});
    for (const uint32_t refusal : {kEntryCancelFailed, kPartyRequestFailed}) {
        const HFrame cancel = Find(kGmMissionStatus, {0, kPartyLine, 1});
        CtlBtnActivate(cancel);
        EXPECT_FALSE(FrameIsEnabled(cancel));
        Say(refusal, {kNotNow});
        EXPECT_TRUE(FrameIsEnabled(cancel)) << refusal;
    }
}

TEST_F(Hud, ADoubleClickEntersATournamentWithoutCancellingThat) {
    Enter(kTown);
    const auto remind = [this](uint32_t buttons, int32_t id) {
        FrameBroadcast(kMsReminder, {u"\x0103", MsReminder::kView | buttons, 1, 45});
        Live(100);
        return Find(kGmMissionStatus, {0, kTournamentLine, id});
    };
    const Vec2 clicked = FrameGetPlacement(remind(MsReminder::kEnter, 0)).position;
    const HFrame cancel = remind(MsReminder::kCancel, 1);
    ASSERT_EQ(FrameGetPlacement(cancel).position, clicked);
    Tap(cancel, true);
    EXPECT_TRUE(FrameIsEnabled(cancel));
    Tap(cancel);
    EXPECT_FALSE(FrameIsEnabled(cancel));
}

TEST_F(Hud, OnlyPlayersWhoDontLeadWaitForTheLeader) {
    Arrive(kTown);
    Say(kPartyLeadership, {0});
    Say(kGuideModeBegins);
    ShowView();
    EXPECT_TRUE(Find(kGmMissionStatus, {0, kPartyLine}));
    Say(kPartyLeadership, {1});
    EXPECT_FALSE(Find(kGmMissionStatus, {0, kPartyLine}));
}

TEST_F(Hud, StatusLinesFromBeforeTheViewAreShown) {
    const struct {
        uint32_t message;
        std::vector<MessageValue> values;
        StatusLine line;
    } kCases[] = {{kMissionClock, {u"\x0103", 0, 0, 60'000}, kClockLine},
                  {kPartyStatusText, {60, 1, u"\x0103"}, kPartyLine},
                  {kMissionEntry, {1, 1, u"\x0103"}, kPartyLine}};
    for (const auto& [message, values, line] : kCases) {
        Arrive(kField);
        Say(message, values);
        ShowView();
        EXPECT_TRUE(Find(kGmMissionStatus, {0, line})) << message;
    }
}

TEST_F(Hud, HintsTakeTurnsAndKeepTheirTime) {
    Enter(kTown);
    std::vector<uint32_t> shown;
    NoticeListener listener;
    listener.Listen(kGmHintAppeared, [&](uint32_t kind) { shown.push_back(kind); });
    for (uint32_t key : {1, 1, 2, 3}) FrameBroadcast(kChCliHintShown, {key, nullptr, 0, 3000, key});
    FrameBroadcast(kChCliHintEnded, 2);
    Live(3800);
    EXPECT_EQ(shown, std::vector<uint32_t>{1});
    Live(400);
    EXPECT_EQ(shown, (std::vector<uint32_t>{1, 3}));
}

TEST_F(Hud, RewardsAreShownOnceEvenWithoutTheModel) {
    Enter(kField);
    int lines = 0;
    NoticeListener listener;
    listener.Listen(kChatLine, [&] { ++lines; });
    for (uint32_t id : {kQuestCompleted, kChallengeCompleted, kChallengeCompleted}) Say(id, {500, 0, 0});
    EXPECT_EQ(lines, 2);
    Live(7000);
    EXPECT_TRUE(GmViewGet(kGmCompletion));
    Live(2500);
    EXPECT_FALSE(GmViewGet(kGmCompletion));
}

TEST_F(Hud, CinematicsHaveBarsAndAskOnceToBeSkipped) {
    for (auto [screen, height] : {std::pair{Vec2{1024, 768}, 107.24f}, {{1280, 1024}, 166.05f}, {{1920, 1080}, 67.5f}})
        EXPECT_NEAR(GmCinematicBarHeight(screen), height, 0.01f);
    Enter(kTown);
    FrameBroadcast(kCinematicBegan, false);
    CtlBtnActivate(Find(kGmCinematicEffects, {0}));
    EXPECT_FALSE(FrameIsEnabled(Find(kGmCinematicEffects, {0})));
    EXPECT_EQ(FrameGetAlpha(Find(kGmCinematicEffects, {3})), 1);
    FrameBroadcast(kCinematicEnded);
    Live(700);
    EXPECT_FALSE(FrameEnumChild(GmViewGet(kGmCinematicEffects), FrEnum::kFirst));
}

TEST_F(Hud, TheSidesOfAMatchAppearInACircleForAWhile) {
    Arrive(kField);
    Say(kNextMap, {InMap::kOwnPlayer, 3, kField, 0, 0, 0});
    for (uint32_t side = 1; side <= 3; ++side) Say(kMatchSide, {side, 100, 0, side - 1, 0, u"Side"});
    ShowView();
    const Vec2 corners[] = {{362, 536}, {535.2f, 236}, {188.8f, 236}};
    for (int32_t side = 1; side <= 3; ++side) {
        const FramePlace card = FrameGetPlacement(Find(kGmMatchDisplay, {side}));
        EXPECT_NEAR(card.position.x + card.size.x / 2, corners[side - 1].x + 150, 1);
        EXPECT_NEAR(card.position.y + card.size.y / 2, corners[side - 1].y + 48, 1);
    }
    Live(13'200);
    EXPECT_FALSE(GmViewGet(kGmMatchDisplay));
}

TEST_F(Hud, TheButtonForAnyMissionPicksOneOfThoseOffered) {
    Enter(kTown);
    FrameBroadcast(kPartyMissionChoices, {{3}, {{77, 3, 3}}});
    Live(40);
    CtlBtnActivate(Find(kGmSelectMission, {0}));
    EXPECT_FALSE(GmViewGet(kGmSelectMission));
    Live(40);
    const auto sent = Sent();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].Number(0), 3u);
    EXPECT_EQ(sent[0].Number(1), 77u);
}

TEST_F(Hud, TheHelpKeepsTheLatestPlaces) {
    int changes = 0;
    NoticeListener listener;
    listener.Listen(kGmRecentMapsChanged, [&] { ++changes; });
    for (uint32_t map : {1, 2, 3, 4, 5, 6, 6, 3}) GmHelpGuideNoteMission(map, kInstanceTown);
    std::vector<uint32_t> maps;
    for (const GmRecentMap& recent : GmGetRecentMapsAndSkills().maps) maps.push_back(recent.map);
    EXPECT_EQ(maps, (std::vector<uint32_t>{3, 6, 5, 4, 2}));
    EXPECT_EQ(changes, 7);
}

TEST_F(Hud, TheHelpOpensWithAllItsTopicsUnfolded) {
    constexpr int32_t kView = 3, kOwnSkills = 4, kHeader = 0, kList = 1;
    Enter(kTown);
    auto topic = [&](int32_t part) {
        return FrameGetChild(FrameGetChild(CtlViewGetContent(Find(kGmHelpGuide, {kView})), kOwnSkills), part);
    };
    GmViewOpenWindow(kGmHelpGuide);
    FrameNotifyParent(topic(kHeader), kUiHeaderToggled, FrameDataFromValue(false));
    EXPECT_FALSE(FrameIsVisible(topic(kList)));
    GmViewCloseWindow(kGmHelpGuide);
    GmViewOpenWindow(kGmHelpGuide);
    EXPECT_TRUE(FrameIsVisible(topic(kList)));
}

TEST_F(Hud, CreditsDoNotEndBeforeTheyAreArranged) {
    Enter(kTown);
    Say(kCreditsShown, {2});  // shows credits without entries, which take 48 seconds to scroll by
    Live(1000);
    EXPECT_TRUE(GmViewGet(kGmCredits));
}

}  // namespace
