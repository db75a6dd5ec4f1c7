// The parts of the chat window.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

UserWord GmChatLogProc(const FrameMsg& msg, void* data, void* result);
constexpr CtlMessage<void(bool)> GmChatLogSetOpen{64};
constexpr uint32_t kGmChatLogNameClicked = 6;  // notified; data: the name

UserWord GmChatFilterBar(const FrameMsg& msg, void* data, void* result);
UserWord GmChatPageProc(const FrameMsg& msg, void* data, void* result);  // the tabs, on UiCtlPageProc
UserWord GmChatBtnProc(const FrameMsg& msg, void* data, void* result);   // opens and closes
constexpr CtlMessage<void(bool)> GmChatBtnSetOpen{75};

// To be pushed on an edit box.
UserWord GmChatEditHook(const FrameMsg& msg, void* data, void* result);
enum GmChatEditNotify : uint32_t {
    kGmChatEditWantsColor = 12,  // data2: GrArgb; 0: the usual one
    kGmChatEditKey = 13,         // data: FrameKeyMsg
};
constexpr CtlMessage<void(TextId)> GmChatEditSetWarning{79};  // beside the box; kTextNone: none
