// The chat behind its windows: lines go out through it, whispers come in, and it remembers what was typed and shown.
// Lines to show are posted as kChatLine (Client/ChatLine.h); CtFilter.h has the word filter, GmName.h the check of
// typed letters.
#pragma once

#include <string>
#include <string_view>

#include "Client/ChatLine.h"

void CommCliRegister();
void CommCliReset();

// A line with its channel's sign in front, or a command. The first 137 characters are sent. Agent 0: nobody is meant.
void CommCliSendText(const char16_t* text, uint32_t targetAgent);

// "Ana Lys [Tag]" becomes "Ana Lys": the words before the first that begins with a bracket.
std::u16string CtApiCopyUntilBracket(std::u16string_view text, size_t size = 20);

// The log: the last 256 lines that the windows have shown. While it exists, whispers and the login server's other
// news become chat lines.
void CtChatLogCreate();
void CtChatLogDestroy();
struct ChatLogLine {
    ChatChannel channel;
    std::u16string text;  // coded
};
void CtChatLogAdd(CodedString text, ChatChannel channel);
const ChatLogLine* CtChatLogNext(uint32_t& cursor);        // from 0, the oldest first
uint32_t CtChatLogChannelFilterPref(ChatChannel channel);  // the flag that hides it, or kPrefFlagCount
bool CtChatLogChannelHidden(ChatChannel channel);
void CtChatLogDump();  // what isn't hidden, into a new file in "ChatDumps"; the chat tells which

// What the input line remembers, from the first start to the clearing.
void CtChatEditStart();
void CtChatEditClear();

// The last 50 lines that were sent. Browsing starts before the newest, and gives null at either end.
void CtChatEditHistoryAdd(std::u16string_view line);
const char16_t* CtChatEditHistoryOlder();
const char16_t* CtChatEditHistoryNewer();
void CtChatEditHistoryReset();

// What stood in the two boxes when their window went.
struct ChatUnsent {
    std::u16string text;
    bool hasFocus = false;
};
void CtChatEditSaveUnsentMessage(const ChatUnsent& unsent);
void CtChatEditSaveUnsentName(const ChatUnsent& unsent);
const ChatUnsent& CtChatEditGetUnsentMessage();
const ChatUnsent& CtChatEditGetUnsentName();

// Names that the name box completes: the last 8 partners of whispers, the party, then friends and guild members who
// are online. They are coded strings end to end, each with its terminator.
void CtChatEditAddPartner(std::u16string_view name);
const char16_t* CtChatEditGetLastPartner();  // or null
void CtChatEditRebuildNames();
std::u16string_view CtChatEditGetRecentNames();
constexpr UiEventCode<std::u16string_view> kChatNamesChanged{0x1000007D};
