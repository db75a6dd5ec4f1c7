#include <SDL2/SDL_video.h>

#include "Client/Char/ChCliDialog.h"
#include "Client/Mission/MsCliContext.h"
#include "Client/Party/PyCliEntry.h"
#include "Engine/Frame/FrContent.h"
#include "Host/HostWindow.h"
#include "Ui/Game/GmViewParts.h"
#include "View/Cinematic/CiCli.h"
#include "test/Ui/Game/InGame.h"

namespace {

using View = InGame;
constexpr AgentId kFoe = 20, kFriend = 21;

TEST_F(View, EveryWindowHasOneRow) {
    std::map<int32_t, int> rows;
    GmViewForEach(&GmTopic::windows, [&](const GmWindowDesc& window) { ++rows[window.id]; });
    for (int32_t id = kGmFirstWindow; id <= kGmLastWindow; ++id) EXPECT_EQ(rows[id], 1) << id;
}

TEST_F(View, EveryCommandIsHarmlessWhereverThePlayerIs) {
    enum Where { kInTown, kInField, kDead, kObserving };
    for (Where where : {kInTown, kInField, kDead, kObserving}) {
        Arrive(where == kInTown ? kTown : kField, where == kObserving);
        ShowView();
        if (where == kDead) Say(kAgentStatusChange, {kOwn, kStatusDead});
        for (uint32_t command = kConstFirstCommand; command < kConstKeyCodes; ++command) {
            for (int time = 0; time < 2; ++time) {
                GmViewOnKeyCommand({command});
                Live(kFrameMs);
                GmViewOnKeyCommandUp({command});
            }
        }
        EXPECT_TRUE(FrameIsValid(view));
    }
}

TEST_F(View, WindowsThatAreMissingSaySoAndClose) {
    const struct {
        uint32_t instanceType, key;
        GmChild window;
    } cases[] = {{kTown, 'L', kGmQuestLog},      {kTown, 'U', kGmMapWindow}, {kTown, 'P', kGmPartySearch},
                 {kTown, 'B', kGmObserveSelect}, {kTown, 'Y', kGmMinions},   {kField, 'P', kGmPartyWindow}};
    for (const auto& [instanceType, key, window] : cases) {
        SCOPED_TRACE(window);
        Enter(instanceType);
        const std::function<void()> closings[] = {[&, key = key] { Press(key); }, [&] { Press(kKeyEscape); },
                                                  [window = window] { FrameClose(GmViewGet(window)); }};
        for (const auto& close : closings) {
            Press(key);
            ASSERT_TRUE(GmViewGet(window));
            close();
            EXPECT_FALSE(GmViewGet(window));
        }
        EXPECT_EQ(SentIds(), Numbers{});
    }
}

TEST_F(View, RefusalsToThePartyAreShownInTheMiddleOfTheScreen) {
    Enter(kTown);
    EXPECT_FALSE(GmViewGet(kGmErrorText));
    Say(kPartyRequestFailed, {2});
    EXPECT_TRUE(GmViewGet(kGmErrorText));
    Live(3500);
    EXPECT_FALSE(GmViewGet(kGmErrorText)) << "it would come back after the loading screen";
}

TEST_F(View, AKeyDoesNothingWhereItsEntryIsNotAvailable) {
    Enter(kField);
    Press('B');
    Press('O');
    EXPECT_FALSE(GmViewGet(kGmObserveSelect) || GmViewGet(kGmScoreChart));
}

TEST_F(View, WindowsComeBackInTheNextMapWhereTheyWere) {
    Enter(kTown);
    Press('L');
    Press('P');
    FrameSetRect(GmViewGet(kGmQuestLog), {111, 222}, {400, 300});
    FrameBroadcast(kUiDlgPlaced, GmViewGet(kGmQuestLog));

    Enter(kField);
    ASSERT_TRUE(GmViewGet(kGmQuestLog));
    EXPECT_EQ(FrameGetPlacement(GmViewGet(kGmQuestLog)).position, (Vec2{111, 222}));
    EXPECT_FALSE(GmViewGet(kGmPartySearch));
    FrameClose(GmViewGet(kGmQuestLog));

    Enter(kTown);
    EXPECT_FALSE(GmViewGet(kGmQuestLog));
    EXPECT_TRUE(GmViewGet(kGmPartySearch));
}

TEST_F(View, WindowsThatAPlayerOpensTakeAnySize) {
    Enter(kTown);
    GmViewForEach(&GmTopic::windows, [&](const GmWindowDesc& window) {
        if (!(window.dialogFlags & kUiDlgSizesWidth) || window.command == kCmdNone) return;
        SCOPED_TRACE(window.id);
        const HFrame frame = GmViewOpenWindow(window.id);
        for (const float size : {10.0f, 4000.0f}) {
            FrameSetSize(frame, {size, size});
            Live(kFrameMs);
            EXPECT_GE(FrameGetPlacement(frame).size.x, 200);
            EXPECT_GE(FrameGetPlacement(frame).size.y, 100);
        }
        GmViewCloseWindow(window.id);
    });
}

TEST_F(View, TheWorldMapTakesAllInputUntilItCloses) {
    Enter(kTown);
    Press('L');
    for (uint32_t key : {uint32_t('M'), uint32_t(kKeyEscape)}) {
        Press('M');
        Live(400);
        FrameSetLanguage(uint32_t(OsLanguage::kGerman), 0);
        Live(100);
        EXPECT_FALSE(FrameIsVisible(GmViewGet(kGmQuestLog)));
        Press('W');
        Press(key);
        Live(400);
        EXPECT_TRUE(FrameIsVisible(GmViewGet(kGmQuestLog)));
        EXPECT_FALSE(GmViewGet(kGmWorldMap));
        EXPECT_EQ(SentIds(), Numbers{});
    }
    Press('W');
    EXPECT_EQ(SentIds(), (Numbers{kMoveByKeys, kStopHere}));
}

TEST_F(View, AnIdleComputerMaySleepUnlessThePlayerIsWatching) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    HostWindow* window = HostWindowCreate("Test", {0, 0, 64, 32}, 0);
    const auto maySleep = [&] {
        Live(100);
        return SDL_IsScreenSaverEnabled() == SDL_TRUE;
    };
    Enter(kField);
    EXPECT_TRUE(maySleep());
    Say(kCinematicWithoutScript, {0});
    EXPECT_FALSE(maySleep()) << "during a cinematic";
    Event(EvtType::kWindowSize, EvtWindowSize{});
    EXPECT_TRUE(maySleep()) << "while the window is minimized";
    Event(EvtType::kWindowSize, EvtWindowSize{1024, 768});
    Say(kCinematicEnds);
    EXPECT_TRUE(maySleep());

    Arrive(kField, true);
    ShowView();
    EXPECT_FALSE(maySleep()) << "as an observer";
    Leave();
    EXPECT_TRUE(maySleep());
    HostWindowClose(window);
}

TEST_F(View, AWindowThatOpensDuringACinematicAppearsAfterIt) {
    Enter(kTown);
    FrameBroadcast(kCinematicEnded);  // a cinematic that was stopped before it began
    FrameBroadcast(kCinematicBegan, false);
    FrameBroadcast(kPartyIsToChooseAMap);
    EXPECT_FALSE(FrameIsVisible(GmViewGet(kGmMapWindow)));
    EXPECT_FALSE(AvAgentsShown());
    FrameBroadcast(kCinematicEnded);
    EXPECT_TRUE(FrameIsVisible(GmViewGet(kGmMapWindow)));
    EXPECT_TRUE(AvAgentsShown());
}

// If the player stays on the same map, the loading screen shows a photograph of the town.
TEST_F(View, OnlyAFieldThatSharesTheTownsMapIsTheSameMap) {
    constexpr uint32_t kTownsMap = 55, kOther = 2;
    for (uint32_t map : {kTownsMap, kOther}) {
        Enter(kTown);
        MapSetMissionId(kTownsMap);
        Heard connecting(kMsConnecting);
        MsCliConnect({.map = map, .isField = 1}, true);
        ASSERT_EQ(connecting.records.size(), 1u);
        EXPECT_EQ(connecting.records[0].isSameMap, map == kTownsMap);
    }
}

// Without a weapon the character only follows the foe.
TEST_F(View, AClickSelectsAndActs) {
    const struct {
        AgentId agent;
        uint32_t flags;
        bool mouseActs, holdsSelectKey;
        Numbers sent;
    } cases[] = {
        {kFoe, kGmClickByMouse, true, false, {kFollow}},
        {kFoe, kGmClickByMouse, false, false, {}},
        {kFoe, kGmClickByMouse | kGmClickIsDouble, false, false, {kFollow}},
        {kFoe, kGmClickOnlySelects, true, false, {}},
        {kFoe, kGmClickByMouse | kGmClickIsDouble, true, true, {}},
        {kFriend, kGmClickByMouse, true, false, {}},
        {kOwn, kGmClickByMouse, true, false, {kWatchPlayer}},
        {kOwn, kGmClickByMouse, true, true, {}},
    };
    Enter(kField);
    world.AddNpc(kFoe, {home.x + 300, home.y}, InMap::kFoes);
    world.AddPlayer(2, kFriend, {home.x, home.y + 300}, InMap::kOwnSide);
    Live(100);
    for (const auto& [agent, flags, mouseActs, holdsSelectKey, sent] : cases) {
        SCOPED_TRACE(testing::Message() << agent << ' ' << flags << ' ' << mouseActs << holdsSelectKey);
        PrefAssignFlag(kPrefMouseActs, mouseActs);
        AvSelectSetTarget(0);
        if (holdsSelectKey) KeyDown(kKeyShift, kEvtShift);
        FrameBroadcast(kGmSelectAgent, {flags, agent});
        KeyUp(kKeyShift);
        EXPECT_EQ(AvSelectGetExplicitTarget(), agent);
        EXPECT_EQ(SentIds(), sent);
    }
}

TEST_F(View, NamesAreChosenByTheKindOfMap) {
    Enter(kTown);
    EXPECT_EQ(GmViewNameMask(kGmNamesOfOthers | kGmNamesOfFoes, GmNameMaskUse::kNames), 0x20006A1u);
    Enter(kField);
    EXPECT_EQ(GmViewNameMask(kGmNamesOfOthers | kGmNamesOfFoes, GmNameMaskUse::kNames), 0xA00269Bu);
    EXPECT_EQ(GmViewNameMask(kGmNamesOfOthers, GmNameMaskUse::kTargets), 0xA000093u);
}

TEST(GmApi, TellsTheKindOfAnUpgradeByWhatItFits) {
    constexpr uint32_t kBoth = kItemPrefixUpgrade | kItemSuffixUpgrade;
    const struct {
        uint32_t type, flags;
        TextId text;
    } cases[] = {{kItemTypeAxe, kBoth, 8624},
                 {kItemTypeAxe, kItemSuffixUpgrade, 8636},
                 {kItemTypeAxe, 0, kTextNone},
                 {kItemTypeHands, 0, 8629},
                 {kItemTypeFocus, kItemPrefixUpgrade, kTextNone},
                 {kItemTypeFocus, kBoth, 39659},
                 {kItemTypeBag, kItemInscription, 39906}};
    for (const auto& [type, flags, text] : cases)
        EXPECT_EQ(GmMapTypeGetTextId(type, flags), text) << type << ' ' << flags;
}

}  // namespace
