// A button with a menu under it. The parent fills the menu each time it opens, and is notified of the choice.
//
//     case kUiMenuWantsEntries: UiDropMenuAdd(notify.child, {.value = kLeave, .text = TextEncodeId(kTextLeave)});
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

struct UiMenuButton {  // the creation parameter points to it
    FrameProc proc;    // based on UiCtlToggleProc
    UserWord createParam = 0;
};
FrameProcedure UiCtlDropMenuProc;
enum UiDropMenuNotify : uint32_t {
    kUiMenuWantsEntries = 6,
    kUiMenuPicked = 7,  // data: the entry's value
};

struct UiMenuEntry {
    UserWord value = 0;
    FrameProc proc = nullptr;      // null: UiCtlDropMenuEntryProc. Its creation parameter is this record
    FrameProc iconProc = nullptr;  // gets the message UiToggleSetHighlight
    UserWord iconParam = 0;
    CodedString text = nullptr;
};
FrameProcedure UiCtlDropMenuEntryProc;
constexpr uint32_t kUiMenuEntryClicked = 6;

// Send these only while the menu is open.
constexpr CtlMessage<void(UiMenuEntry)> UiDropMenuAdd{64};
constexpr CtlMessage<void(UiMenuEntry)> UiDropMenuAddDisabled{65};
constexpr CtlMessage<void(FrameProc)> UiDropMenuAddSeparator{66};  // null: a line

constexpr CtlMessage<HFrame()> UiDropMenuGetButton{67};
constexpr CtlMessage<void()> UiDropMenuRefill{68};
constexpr CtlMessage<void(UserWord)> UiDropMenuSetButtonValue{69};
