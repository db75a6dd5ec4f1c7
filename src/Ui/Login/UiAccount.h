// The screens for making an account and for changing one. They lie over the scene in place of its page, and fade away
// by themselves when they have notified their parent.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Login/UiLogin.h"

UserWord ActCreateProc(const FrameMsg& msg, void* data, void* result);
UserWord ActEditProc(const FrameMsg& msg, void* data, void* result);
constexpr uint32_t kActResetsPassword = 0x800;  // a style of the second
constexpr uint32_t kActClosed = 6;

// Their pages. They notify with every change.
enum ActPageNotify : uint32_t { kActPageComplete = 6, kActPageIncomplete = 7 };
UserWord ActEmailPageProc(const FrameMsg& msg, void* data, void* result);
constexpr CtlMessage<UiCredentials()> ActEmailPageGet{64};
UserWord ActAddressPageProc(const FrameMsg& msg, void* data, void* result);
constexpr CtlMessage<GcAddress()> ActAddressPageGet{64};
constexpr CtlMessage<void(GcAddress)> ActAddressPageSet{65};

UserWord ActBorderProc(const FrameMsg& msg, void* data, void* result);  // around some parts of a page

// A page's panel with a picture on it, to be pushed on top. The flags choose the picture and its colour.
UserWord ActPanelProc(const FrameMsg& msg, void* data, void* result);
enum ActPanelFlags : uint32_t { kActPanelSecond = 1, kActPanelCool = 4, kActPanelPale = 8 };
