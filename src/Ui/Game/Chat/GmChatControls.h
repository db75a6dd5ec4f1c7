// The parts of the chat window.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure GmChatLogProc;
constexpr CtlMessage<void(bool)> GmChatLogSetOpen{64};
constexpr uint32_t kGmChatLogNameClicked = 6;  // a notification; data: the name that was clicked

FrameProcedure GmChatFilterBar;
FrameProcedure GmChatPageProc;  // the tabs for the channels, based on UiCtlPageProc
FrameProcedure GmChatBtnProc;   // the button that opens and closes the chat
constexpr CtlMessage<void(bool)> GmChatBtnSetOpen{75};

// Makes an edit box fit for chat lines. Push this procedure onto the box with FrameHandlerPush.
FrameProcedure GmChatEditHook;
enum GmChatEditNotify : uint32_t {
    kGmChatEditWantsColor = 12,  // asks the parent for the text's colour, a GrArgb; 0: the usual colour
    kGmChatEditKey = 13,         // a key was pressed; data: FrameKeyMsg
};
// Shows a warning beside the edit box. kTextNone: no warning.
constexpr CtlMessage<void(TextId)> GmChatEditSetWarning{79};
