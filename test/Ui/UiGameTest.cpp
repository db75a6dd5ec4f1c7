// The game's frame, which follows the player from the login into a map and back out.
#include "Client/Mission/MsCliContext.h"
#include "Client/Party/PyCliEntry.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcTransaction.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Options/UiOptions.h"
#include "Ui/UiContext.h"
#include "Ui/UiScreens.h"
#include "test/Ui/Game/InGame.h"

namespace {

class UiGame : public InGame {
protected:
    enum Child : int32_t { kPregame = 5, kWaitForTravel = 13, kTravelError = 16 };

    UiGame() {
        GmContextDestroy();  // UiContextCreate makes one, too
        UiContextCreate({});
        m_game = FrameCreate(kFrRoot, kFrFillsParent, 2, UiGameProc);
    }
    ~UiGame() override {
        FrameDestroy(m_game);
        UiContextDestroy();
        PostProcShutdown();  // the scene behind the characters may have used it
        GcDiscardTransactions();
        GmContextCreate();
    }

    void Answer(Child dialog, uint32_t code) {
        ASSERT_TRUE(FrameGetChild(m_game, dialog));
        CtlNotify(FrameGetChild(m_game, dialog), code);
        Live(100);
    }

    HFrame m_game;
};

TEST_F(UiGame, LeadsBackToTheCharactersIfAJourneyIsCancelledWithoutAScreen) {
    constexpr uint32_t kTryAgain = 104;                  // the error comes with a question
    constexpr UiState kCharacters = UiState::kPlayMode;  // an account without characters begins with a new one
    MsCliRedirect(kRequestKindHome, 0);
    FrameBroadcast(kMsConnecting, {.map = 55});
    FrameBroadcast(kMsTravelEnded, {.result = kTryAgain});
    Answer(kTravelError, kUiDialogAgreed);
    EXPECT_EQ(UiGetState(), UiState::kLoading);
    Answer(kWaitForTravel, kDlgMsgCancel);
    EXPECT_EQ(UiGetState(), kCharacters);

    Arrive(kTown);
    FrameBroadcast(kChCliGameCanBeShown);
    EXPECT_EQ(UiGetState(), UiState::kGame);
    FrameBroadcast(kUiTravelHome);
    FrameBroadcast(kMsGameLost, kGcConnectionLost);
    Answer(kWaitForTravel, kDlgMsgCancel);
    EXPECT_EQ(UiGetState(), kCharacters);
}

// If the old map appeared again, the loading screen would end, and without it the next map is refused.
TEST_F(UiGame, AMapThatThePlayerIsLeavingDoesNotComeBack) {
    constexpr int32_t kMarker = 7;
    const auto load = [] {
        bool isLoaded = false;
        FrameBroadcast(kMsMapLoad, {.fileName = u"(null)", .map = 2, .instanceType = kInstanceField}, isLoaded);
        return isLoaded;
    };
    MsCliConnect({.map = 2, .isField = 1});
    Say(kNextMap, {InMap::kOwnPlayer, 2, kField, 0, 0, 1});
    EXPECT_TRUE(load());
    Say(kMapMarker, {kMarker});
    Say(kObservingBegins);
    EXPECT_EQ(UiGetState(), UiState::kGame);

    MsCliConnect({.map = 2, .isField = 1});
    Say(kMarkerToWatch, {kMarker});  // the old server doesn't know yet that the observer has gone
    EXPECT_EQ(UiGetState(), UiState::kLoading);
    EXPECT_TRUE(load());
}

TEST_F(UiGame, EscapeClosesTheOptionsBeforeItLogsThePlayerOut) {
    GcFindOrAddCharacter(u"Ada Lovelock");
    Arrive(kTown);
    FrameBroadcast(kChCliGameCanBeShown);
    FrameBroadcast(kMsGameLost, 0u);  // leads to the characters
    Live(500);                        // the page fades in
    FrameCreate(kFrRoot, 0, 3, UiRootMenuProc);
    FrameBroadcast(kUiToggleOptions);
    for (UiState state : {UiState::kCharacters, UiState::kLogin}) {
        Press(kKeyEscape);
        Live(100);
        EXPECT_EQ(UiGetState(), state);
    }
}

TEST_F(UiGame, TheKeyForAttacksDoesntAnswerWhatAppearsByItself) {
    constexpr int32_t kServerMessage = 11, kTravelQuestion = 12;
    for (int32_t box : {kServerMessage, kTravelQuestion}) {
        if (box == kServerMessage) FrameBroadcast(kMsMessageBox, u"\x0103");
        if (box == kTravelQuestion) FrameBroadcast(kPartyBattleFailed, {1, u"\x0103"});
        for (bool isAnswered : {false, true}) {
            Press(kKeySpace);  // to attack, or to talk to somebody
            EXPECT_EQ(FrameGetChild(m_game, box) == 0, isAnswered) << box;
            Live(500);
        }
    }
}

TEST_F(UiGame, WhatIsOpenAboveTheGameEndsWithIt) {
    const HFrame menu = FrameCreate(kFrRoot, kFrFillsParent, 3, UiRootMenuProc);
    Arrive(kTown);
    FrameBroadcast(kChCliGameCanBeShown);
    FrameBroadcast(kUiAskLeave, true);
    EXPECT_TRUE(FrameGetChild(menu, kUiRootLeave));
    for (uint32_t style : {0u, uint32_t(kUiOptionsBeforeGame)}) {
        const HFrame options = FrameCreate(menu, style, kUiRootOptions, FrameDefaultProc);
        FrameBroadcast(kMsGameLost, kGcUnreachable);
        EXPECT_EQ(FrameIsValid(options), style == kUiOptionsBeforeGame);
    }
    EXPECT_FALSE(FrameGetChild(menu, kUiRootLeave)) << "yes would log the player out";
    FrameDestroy(menu);
}

TEST_F(UiGame, PlayersCanLogOutDuringAJourney) {
    auto logOut = [] { FrameBroadcast(kUiLeaveGame, {.isWanted = true, .toCharacters = false}); };
    auto expectLogin = [this] {
        Live(100);
        ASSERT_EQ(UiGetState(), UiState::kLogin);
        EXPECT_TRUE(FrameIsEnabledInTree(FrameGetChild(m_game, kPregame)));
        EXPECT_FALSE(MsCliIsTravelPending());
    };
    for (bool isMapLost : {false, true}) {
        SCOPED_TRACE(isMapLost);
        Arrive(kTown);
        MsCliVisit().travel.hasJoined = true;
        FrameBroadcast(kChCliGameCanBeShown);
        Say(kSentAway, {2});  // the game server sends the player away
        EXPECT_TRUE(MsCliIsTravelPending());
        if (!isMapLost) logOut();
        FrameBroadcast(kMsGameLost, kGcCancelled);
        MsCliVisit().travel.hasJoined = false;
        if (isMapLost) logOut();
        expectLogin();
    }
    UiPregameShowCharacters(FrameGetChild(m_game, kPregame));
    FrameBroadcast(kUiTravelHome);
    EXPECT_TRUE(FrameGetChild(m_game, kWaitForTravel));
    logOut();
    expectLogin();
}

// Without a login, the login server doesn't learn where the character goes.
TEST_F(UiGame, TheNextGameBeginsWhereTheLastOneEnded) {
    UiPlayRequest play = {.status = FriendStatus::kOnline};
    GcFindOrAddCharacter(u"Ada").id = {1};
    MsCliSetCharacterName(u"Ada");
    MsCliSetCharacterKey({1});
    Arrive(kTown);
    const uint32_t lastMap = MsCliGetMapId();
    FrameBroadcast(kChCliGameCanBeShown);
    FrameBroadcast(kMsGameLost, 0u);  // leads to the characters
    ASSERT_TRUE(GcFindCharacter(u"Ada", play.character));
    CtlNotify(FrameGetChild(m_game, kPregame), kUiPregamePlay, UserWord(&play));
    EXPECT_EQ(MsCliState::Get().request.ticket.mapId, lastMap);
}

}  // namespace
