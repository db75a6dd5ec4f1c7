// The parts of the chat window.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure GmChatLogProc;
constexpr CtlMessage<void(bool)> GmChatLogSetPinned{64};  // a pinned log shows all lines, and can be scrolled
constexpr uint32_t kGmChatLogNameClicked = 6;             // a notification; data: the name

FrameProcedure GmChatFilterBar;
FrameProcedure GmChatTabsProc;  // the tabs, based on UiCtlPageProc
FrameProcedure GmChatBtnProc;   // opens and closes the chat
constexpr CtlMessage<void(bool)> GmChatBtnSetOpen{75};

// Turns an edit box into one for chat lines. Push it onto the box with FrameHandlerPush.
FrameProcedure GmChatEditHook;
enum GmChatEditNotify : uint32_t {
    kGmChatEditWantsColor = 12,  // answer: GrArgb; 0: the usual colour
    kGmChatEditKey = 13,         // data: FrameKeyMsg
    kGmChatEditCharacter = 14,   // data: FrameKeyMsg; answer: bool, whether the box shouldn't get the character
};
constexpr CtlMessage<void(TextId)> GmChatEditSetWarning{79};  // shown beside the box; kTextNone: no warning
