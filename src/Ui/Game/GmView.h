// The game view: the frame through which the world is seen and clicked, and the parent of all that the player has on
// the screen in a map. There is at most one, from the moment when a map can be shown until it is left.
//
// It stands on the folders below this one, which never call it: they post notices (Common/GmNotices.h). GmTopic.h tells
// how a window gets its place in it.
#pragma once

#include "Engine/Frame/FrTypes.h"

FrameProcedure GmViewProc;
constexpr UserWord kGmViewBeginsInCinematic = 1;  // a create parameter

// Of the start menu and the windows. The loading screen can't cover them, so they fade in while it fades out.
void GmViewSetWindowsAlpha(float alpha);
