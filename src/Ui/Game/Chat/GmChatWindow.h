// The chat window. A closed chat shows only the newest lines, which fade. The player can open it to type a single line,
// or pin it. A pinned chat has a background, all lines, and buttons that hide channels.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure GmChatProc;

constexpr CtlMessage<void()> GmChatClose{64};
constexpr CtlMessage<void()> GmChatFocus{65};
constexpr CtlMessage<bool()> GmChatIsClosed{66};
constexpr CtlMessage<void()> GmChatOpen{67}, GmChatOpenForLine{68};  // do nothing if the chat is open already
constexpr CtlMessage<void(const char16_t*)> GmChatWhisper{69};       // null: to the last partner
