// Edit boxes and buttons with extras that many windows need.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// An edit box with a label in front. It accepts the messages of the edit box, and passes on its notifications.
struct UiLabelledEdit {  // the creation parameter points to it
    uint32_t editStyle;
    CodedString label;
};
FrameProcedure UiCtlLabelledEditProc;
constexpr CtlMessage<Vec2()> UiCtlQuerySize{76};  // the size of the label
constexpr CtlMessage<void(GrArgb)> UiLabelledEditSetLabelColor{77};

// CtlEditAutoCompleteProc with the game's look.
FrameProcedure UiCtlChatCompleteProc;

// An edit box that gives up the focus after Enter, Escape or Tab, unless its flags say otherwise.
FrameProcedure UiCtlEditLoseFocusProc;
enum UiEditKeepsFocus : uint32_t { kUiEditKeepsAfterEnter = 1, kUiEditKeepsAfterEscape = 2, kUiEditKeepsAfterTab = 4 };

FrameProcedure UiCtlPlusButtonProc;

// A button on a tooltip's panel. The panel passes on the button's messages and notifications. Creation parameter: the
// caption, a CodedString.
FrameProcedure UiCtlTipButtonProc;
