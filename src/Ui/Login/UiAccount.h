// The screens for making an account and for changing one. They lie over the scene in place of its page, and fade away
// by themselves when they have notified their parent.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Login/UiLogin.h"

FrameProcedure ActCreateProc;
FrameProcedure ActEditProc;
constexpr uint32_t kActResetsPassword = 0x800;  // a style of the second
constexpr uint32_t kActClosed = 6;

// Their pages. They notify with every change.
enum ActPageNotify : uint32_t { kActPageComplete = 6, kActPageIncomplete = 7 };
FrameProcedure ActEmailPageProc;
constexpr CtlMessage<UiCredentials()> ActEmailPageGet{64};
FrameProcedure ActAddressPageProc;
constexpr CtlMessage<GcAddress()> ActAddressPageGet{64};
constexpr CtlMessage<void(GcAddress)> ActAddressPageSet{65};

FrameProcedure ActBorderProc;  // around some parts of a page

// A page's panel with a picture on it, to be pushed on top. The flags choose the picture and its colour.
FrameProcedure ActPanelProc;
enum ActPanelFlags : uint32_t { kActPanelSecond = 1, kActPanelCool = 4, kActPanelPale = 8 };
