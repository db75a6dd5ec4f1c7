// The game view: the frame that shows the world and takes clicks in it. It is the parent of everything that the player
// has on the screen in a map. There is at most one view. It exists from the moment when a map can be shown until the
// player leaves the map.
//
// The view uses the folders below this one, which never call it: they post notices (Common/GmNotices.h). GmTopic.h says
// how to add a window.
#pragma once

#include "Engine/Frame/FrTypes.h"

FrameProcedure GmViewProc;
constexpr UserWord kGmViewBeginsInCinematic = 1;  // a creation parameter

// Sets the opacity of the start menu and the windows. The loading screen can't cover them, so they fade in while it
// fades out.
void GmViewSetWindowsAlpha(float alpha);
