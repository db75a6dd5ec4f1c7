#include "Client/Mission/MsCliContext.h"
#include "Engine/Frame/FrContent.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/UiScreens.h"
#include "Ui/UiTravel.h"
#include "Ui/UiWorld.h"
#include "test/Ui/Game/InGame.h"

namespace {

TEST_F(InGame, TheLandKeepsItsHazeAfterItWasDrawnUnseen) {
    Say(408, {InMap::kOwnPlayer, 55, kTown, 0, 0, 0});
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

TEST_F(InGame, TheLoginServerHearsWhichDistrictIsWanted) {
    Enter(kTown);
    UiTravelByLoginServer({.map = MsCliGetMapId(), .region = 0, .language = 5, .district = 3});
    const GcTicketRequest& ticket = MsCliState::Get().request.ticket;
    EXPECT_EQ(std::pair(ticket.district, ticket.language), std::pair(3u, 5u));
    GcCancelPending(GcRequest::kTicket);
}

TEST_F(InGame, AMapThatTheServerHasNotNamedHasNoPicture) { LdFrameShowArt(0, kMapNone); }

}  // namespace
