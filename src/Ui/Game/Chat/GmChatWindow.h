// The window in which the player reads and writes. Closed, only the newest lines show, and fade. It opens for one line,
// or to stay: then it has a background, all lines, and the buttons that hide channels.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure GmChatProc;

constexpr CtlMessage<void()> GmChatClose{64};
constexpr CtlMessage<void()> GmChatFocus{65};
constexpr CtlMessage<bool()> GmChatIsClosed{66};
constexpr CtlMessage<void()> GmChatOpen{67}, GmChatOpenForLine{68};  // unless it is open already
constexpr CtlMessage<void(const char16_t*)> GmChatWhisper{69};       // null: to the last partner
