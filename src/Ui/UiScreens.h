// The top of the frame tree: the root frame, the game's frame, and the screens and dialogs that these open.
#pragma once

#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlApi.h"
#include "Ui/Ui.h"

FrameProcedure UiRootProc;  // what all screens share, such as the cursors and screenshots
// More procedures of the root frame. UiRootMenuProc opens the options, and asks before the player leaves.
// UiRootChatProc fills the chat's log.
FrameProcedure UiRootMenuProc;
FrameProcedure UiRootChatProc;
enum UiRootChild : int32_t {
    kUiRootOptions = 0,
    kUiRootLogOut = 1,
    kUiRootGame = 2,
    kUiRootExit = 3,
    kUiRootRestore = 4,
    kUiRootMinimize = 5,
    kUiRootRating = 6,
    kUiRootLanguage = 7,
    kUiRootWebQuestion = 8,
    kUiRootLeave = 9,
};
enum UiRootTimer : uint32_t { kUiRootRatingTimer, kUiRootPlayTimer };

FrameProcedure UiGameProc;  // decides which screen is shown

// The loading screen. Creation parameter: const MsConnecting*.
FrameProcedure LdFrameProc;
constexpr CtlMessage<void()> LdFrameFinish{64};     // fades the loading screen out, and destroys it
void LdFrameShowArt(HFrame picture, uint32_t map);  // shows the loading picture of `map` on a CtlImg

// Asks whether to reconnect to a lost game. The parent destroys the dialog.
struct UiReconnectOffer {  // the creation parameter points to it
    TextId text;
    bool mustWait = false;  // the player can't agree for the first few seconds
};
FrameProcedure UiReconnectProc;
enum UiReconnectNotify : uint32_t { kUiReconnectYes = 6, kUiReconnectNo = 7 };

// Asks once whether the player prefers short skill descriptions.
FrameProcedure UiAskShortSkillTextsProc;
