// The screens for creating an account and for changing one. They are shown over the scene, in place of the login or the
// characters. When they are done they notify their parent, and fade out by themselves.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Login/UiLogin.h"

FrameProcedure ActCreateProc;
FrameProcedure ActChangeProc;
constexpr uint32_t kActShowsPasswordReset = 0x800;  // a style of ActChangeProc: opens on the password reset
constexpr uint32_t kActClosed = 6;                  // sent by both screens to their parent

// The pages of these screens. After every change they notify their parent whether they are complete.
enum ActPageNotify : uint32_t { kActPageComplete = 6, kActPageIncomplete = 7 };
FrameProcedure ActEmailPageProc;
constexpr CtlMessage<UiCredentials()> ActEmailPageGet{64};
FrameProcedure ActAddressPageProc;
constexpr CtlMessage<GcPostalAddress()> ActAddressPageGet{64};
constexpr CtlMessage<void(GcPostalAddress)> ActAddressPageSet{65};

FrameProcedure ActBorderProc;  // a border around some parts of a page

// Draws a page's panel, with a picture. Push it on top of the page's own procedure. The flags choose the picture and
// its colours.
FrameProcedure ActPanelProc;
enum ActPanelFlags : uint32_t { kActPanelSecond = 1, kActPanelCool = 4, kActPanelPale = 8 };
