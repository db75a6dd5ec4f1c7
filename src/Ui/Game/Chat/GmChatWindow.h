// The chat window. While it is closed, only the newest lines are shown, and fade. The player opens it to type one line,
// or pins it. A pinned window has a background, all lines, and buttons that hide channels.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure GmChatProc;

constexpr CtlMessage<void()> GmChatClose{64};
constexpr CtlMessage<void()> GmChatFocus{65};
constexpr CtlMessage<bool()> GmChatIsClosed{66};
constexpr CtlMessage<void()> GmChatOpen{67}, GmChatOpenForLine{68};  // nothing happens if it is open already
constexpr CtlMessage<void(const char16_t*)> GmChatWhisper{69};       // null: to the last partner
