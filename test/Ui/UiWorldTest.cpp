#include "Client/Mission/MsCliContext.h"
#include "Engine/Frame/FrContent.h"
#include "Net/Client/GcAccount.h"
#include "Ui/Characters/UiChSummary.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/UiScreens.h"
#include "Ui/UiScreenshot.h"
#include "Ui/UiTravel.h"
#include "Ui/UiWorld.h"
#include "test/Client/UserFiles.h"
#include "test/Ui/Game/InGame.h"

namespace {

TEST_F(InGame, TheLandKeepsItsHazeAfterItWasDrawnUnseen) {
    Say(kNextMap, {InMap::kOwnPlayer, 55, kTown, 0, 0, 0});
    ASSERT_TRUE(UiWorldLoad({.fileName = u"(null)", .map = 55, .instanceType = kInstanceTown}));
    ASSERT_FALSE(Recorded<GrCmdSetHaze>().empty());
    EXPECT_GT(Recorded<GrCmdSetHaze>().back()->end, 0);
}

TEST_F(InGame, TheLoadingScreenFadesAfterTheFirstPictures) {
    constexpr uint32_t kFadeMs = 3000, kPicturesMs = 4 * kFrameMs;
    Enter(kTown);
    const MsConnecting connecting = {.map = 55};
    const HFrame loading = FrameCreate(kFrRoot, kFrFillsParent, 7, LdFrameProc, UserWord(&connecting));
    PrefSetFlag(kPrefShowLevelPoints, true);
    std::vector above = {GmViewGet(kGmStartMenuBar), FrameGetChild(GmViewGet(kGmLevelProgress), 0),
                         GmViewOpenWindow(kGmHelpGuide)};
    LdFrameFinish(loading);
    Live(kPicturesMs);
    // This window opens late, like that of a hero who arrives a moment after the player.
    above.push_back(GmViewOpenWindow(kGmAttributes));
    Live(kFadeMs / 2);
    for (HFrame frame : above) EXPECT_NEAR(FrameGetAlpha(frame), 0.5f, 0.05f);
    LdFrameFinish(loading);  // a second call, as by a cinematic at the start of the map
    Live(kFadeMs / 2);
    EXPECT_TRUE(FrameIsValid(loading));
    Live(kPicturesMs);
    EXPECT_FALSE(FrameIsValid(loading));
    for (HFrame frame : above) EXPECT_EQ(FrameGetAlpha(frame), 1);
}

TEST_F(InGame, TheWorldMapDoesNotWaitForTheLoadingScreen) {
    Enter(kTown);
    const MsConnecting connecting = {.map = 55};
    LdFrameFinish(FrameCreate(kFrRoot, kFrFillsParent, 7, LdFrameProc, UserWord(&connecting)));
    Live(500);
    Press('M');
    Live(400);
    EXPECT_EQ(FrameGetAlpha(GmViewGet(kGmWorldMap)), 1);
    Press('M');
    Live(400);
    EXPECT_FALSE(GmViewGet(kGmWorldMap));
}

TEST_F(InGame, TheKeyThatStopsAnAttackDoesntGiveUpALostGame) {
    static uint32_t s_answer;
    s_answer = 0;
    const FrameProc screen = [](const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrChildNotify && FrameData<FrNotify>(data).code >= kFrFirstOwnNotify)
            s_answer = FrameData<FrNotify>(data).code;
        return FrameDefaultProc(msg, data, result);
    };
    const UiReconnectOffer offer = {.text = 8};
    FrameCreate(FrameCreate(kFrRoot, kFrFillsParent, 4, screen), kFrTopLevel, 9, UiReconnectProc, UserWord(&offer));
    for (uint32_t answer : {0u, uint32_t(kUiReconnectNo)}) {
        Press(kKeyEscape);
        EXPECT_EQ(s_answer, answer);
        Live(500);
    }
}

TEST_F(InGame, TheKeyForConversationsDoesntLeaveTheMapForTheStore) {
    const HFrame root = FrameCreate(kFrRoot, kFrFillsParent, 4, UiRootMenuProc);
    FrameBroadcast(kUiAskLeave, true);
    for (bool isAnswered : {false, true}) {
        Press(kKeySpace);
        EXPECT_EQ(FrameGetChild(root, kUiRootLeave) == 0, isAnswered);
        Live(500);
    }
}

TEST_F(InGame, TheLoginServerHearsWhichDistrictIsWanted) {
    Enter(kTown);
    UiTravelByLoginServer({.map = MsCliGetMapId(), .region = 0, .language = 5, .district = 3});
    const GcTicketRequest& ticket = MsCliState::Get().request.ticket;
    EXPECT_EQ(std::pair(ticket.district, ticket.language), std::pair(3u, 5u));
    GcCancelPending(GcRequest::kTicket);
}

// The account's list may name another town if the character has played on another computer.
TEST_F(InGame, TheLastTownIsWhereTheCharacterWasLast) {
    constexpr uint32_t kOtherTown = 1;
    Enter(kTown);
    MsCliSetCharacterName(u"Ada");
    GcCharacterInfo& character = GcFindOrAddCharacter(u"Ada");
    for (int game = 0; game < 2; ++game) {
        UiWorldUpdateAndSendSummary(kMapNone, 0);
        std::optional<UiChSummary> summary = UiChSummaryRead(character);
        ASSERT_TRUE(summary);
        EXPECT_EQ(summary->map, MsCliGetMapId());
        summary->map = kOtherTown;
        std::ranges::copy(MsCliSummaryWrite(*summary), character.summary.begin());
    }
    GcCancelPending(GcRequest::kCharacterData);
}

TEST_F(InGame, AgentsAppearAndDisappearWithTheInterface) {
    auto expectShown = [](bool isShown) {
        EXPECT_EQ(FrameRenderCacheIsActive(), isShown);
        EXPECT_EQ(AvAgentsShown(), isShown);
    };
    const UserFiles files;
    Arrive(kTown);
    UiShowInterfaceAndAgents(false);  // behind the loading screen
    UiScreenshotBegin(false);
    ShowView();
    UiScreenshotFinish();
    expectShown(false);
    UiShowInterfaceAndAgents(true);
    expectShown(true);
    UiShowInterfaceAndAgents(false);
    expectShown(false);
    Arrive(kTown);
    UiShowInterfaceAndAgents(true);
    ShowView();
    expectShown(true);
    UiScreenshotBegin(false);
    expectShown(false);
    UiScreenshotFinish();
    expectShown(true);
}

TEST_F(InGame, ScreenshotsCanBeTakenWithoutTheTextsOfACinematic) {
    const UserFiles files;
    Enter(kTown);
    FrameBroadcast(kCinematicBegan, false);
    UiScreenshotBegin(false);
    EXPECT_FALSE(FrameRenderCacheIsActive());
    UiScreenshotFinish();
    EXPECT_TRUE(FrameRenderCacheIsActive());
    EXPECT_FALSE(AvAgentsShown());
}

TEST_F(InGame, AMapThatTheServerHasNotNamedHasNoPicture) { LdFrameShowArt(0, kMapNone); }

}  // namespace
