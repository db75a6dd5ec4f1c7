// The frames at the top of the tree, and what they stand on.
#pragma once

#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlApi.h"
#include "Ui/Ui.h"

FrameProcedure UiRootProc;  // what belongs to no screen alone
// Two more for the root frame: the options and the questions about leaving; and what the chat's log is told.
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

FrameProcedure UiGameProc;  // decides which screen is on view

// The loading screen. Create parameter: const MsConnecting*.
FrameProcedure LdFrameProc;
constexpr CtlMessage<void()> LdFrameFinish{64};     // it fades, and goes
void LdFrameShowArt(HFrame picture, uint32_t map);  // what it shows of that map, on a CtlImg

// Asks whether to go back into a game that was lost. Its parent destroys it.
struct UiReconnectOffer {  // the create parameter points to it
    TextId text;
    bool waits = false;  // a few seconds, before the player can agree
};
FrameProcedure UiReconnectProc;
enum UiReconnectNotify : uint32_t { kUiReconnectYes = 6, kUiReconnectNo = 7 };

// Asks once whether skills are to be described in short.
FrameProcedure UiConciseOfferProc;
