// The credits, chapter by chapter. They roll over the screen once and close, or the player browses them in a window.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure CreditsProc;
constexpr uint32_t kCreditsAreBrowsed = 0x400;  // a style: the player browses the credits in a window
constexpr CtlMessage<void(uint32_t)> CreditsShowChapter{64};
constexpr UiEventCode<> kUiBrowseCredits{0x10000169};  // the game view opens the window

// One category of the credits: a heading, a title, and names in one or two columns. Creation parameter: a ConstCredit*.
FrameProcedure CreditsCategoryProc;
