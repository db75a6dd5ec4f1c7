// Other players, and what the server tells everybody.
#pragma once

#include <string_view>

#include "Engine/Controls/CtlApi.h"

FrameProcedure GmFriendsListProc;
FrameProcedure GmVoteProc;  // the create parameter points to a ChCliVote

// The create parameter of these is a CodedString. The second waits in a UiFrameQueue, and fades in and out.
FrameProcedure GmAnnouncementProc;
FrameProcedure GmNotifyTextProc;

// Who comes and goes is told in the chat two seconds later: by then the friends list and the guild have both said what
// they know, and one line does for the two.
void GmPersonNoteFriend(bool isOnline, std::u16string_view account, std::u16string_view character);
void GmPersonNoteMember(bool isOnline, std::u16string_view account, std::u16string_view member);
void GmPersonTick(float seconds);
