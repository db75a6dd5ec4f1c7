// Edit boxes and buttons with a habit that many windows need.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// An edit box behind a label. It takes the box's messages, and hands on its notifications.
struct UiLabelledEdit {  // the create parameter points to it
    uint32_t editStyle;
    CodedString label;
};
FrameProcedure UiCtlLabelledEditProc;
constexpr CtlMessage<Vec2()> UiCtlQuerySize{76};  // of the label
constexpr CtlMessage<void(GrArgb)> UiLabelledEditSetLabelColor{77};

// The game's look on CtlEditAutoCompleteProc.
FrameProcedure UiCtlChatCompleteProc;

// An edit box that lets go of the keyboard after Enter, Escape or Tab, unless its flags say otherwise.
FrameProcedure UiCtlEditLoseFocusProc;
enum UiEditKeepsFocus : uint32_t { kUiEditKeepsAfterEnter = 1, kUiEditKeepsAfterEscape = 2, kUiEditKeepsAfterTab = 4 };

FrameProcedure UiCtlPlusButtonProc;

// A button on a tooltip's panel, which stands in for it. Create parameter: its caption, a CodedString.
FrameProcedure UiCtlTipButtonProc;
