// Friends, reports about players, and the server's announcements.
#pragma once

#include <string_view>

#include "Engine/Controls/CtlApi.h"

FrameProcedure GmFriendsListProc;
// The dialog that reports a player. The creation parameter points to a ChCliReportOpening.
FrameProcedure GmReportPlayerProc;

// The server's messages to the player. The creation parameter is a CodedString. GmNotifyTextProc waits in a
// UiFrameQueue, and fades in and out.
FrameProcedure GmAnnouncementProc;
FrameProcedure GmNotifyTextProc;

// When friends or guild members come online or go offline, the chat says so two seconds later. By then the friends list
// and the guild have both reported it, and one line is enough for the two.
void GmPersonAnnounceFriendSoon(bool isOnline, std::u16string_view account, std::u16string_view character);
void GmPersonAnnounceGuildMemberSoon(bool isOnline, std::u16string_view account, std::u16string_view member);
void GmPersonTick(float seconds);
