// The chat without its windows. It sends lines, receives whispers, and remembers what was typed and shown. Lines to
// show are posted as kChatLine (Client/ChatLine.h). CtFilter.h has the word filter, and GmName.h checks which letters
// players may type.
#pragma once

#include <string>
#include <string_view>

#include "Client/ChatLine.h"

void CommCliRegister();
void CommCliReset();

// Sends a line, which begins with its channel's sign, or a command. Only the first 137 characters are sent.
// `targetAgent` is whom a command applies to; 0: nobody.
void CommCliSendText(const char16_t* text, uint32_t targetAgent);

// Returns the words before the first one that begins with a bracket: "Ana Lys [Tag]" becomes "Ana Lys".
// `size` includes the terminator, and limits the result.
std::u16string CtApiCopyUntilBracket(std::u16string_view text, size_t size = 20);

// The log: the last 256 lines that the windows have shown. While it exists, whispers and other messages from the login
// server become chat lines.
void CtChatLogCreate();
void CtChatLogDestroy();
struct ChatLogLine {
    ChatChannel channel;
    std::u16string text;  // a coded string
};
void CtChatLogAdd(CodedString text, ChatChannel channel);
const ChatLogLine* CtChatLogNext(uint32_t& cursor);  // begins with a cursor of 0; the oldest first
// Returns the preference that hides the channel, or kPrefFlagCount if there is none.
uint32_t CtChatLogChannelFilterPref(ChatChannel channel);
bool CtChatLogChannelHidden(ChatChannel channel);
// Writes the lines that aren't hidden into a new file in "ChatDumps", and names the file in the chat.
void CtChatLogDump();

// What the input line remembers. After CtChatEditStartNameUpdates, the suggested names follow changes to friends and
// the party. CtChatEditClear ends this, and forgets everything.
void CtChatEditStartNameUpdates();
void CtChatEditClear();

// The last 50 lines that the player sent, for browsing. CtChatEditHistoryOlder begins with the newest. Null: there are
// no more.
void CtChatEditHistoryAdd(std::u16string_view line);
const char16_t* CtChatEditHistoryOlder();
const char16_t* CtChatEditHistoryNewer();
void CtChatEditHistoryReset();

// What the message box and the name box contained when their window closed.
struct ChatDraft {
    std::u16string text;
    bool hasFocus = false;
};
void CtChatEditSaveUnsentMessage(const ChatDraft& draft);
void CtChatEditSaveUnsentName(const ChatDraft& draft);
const ChatDraft& CtChatEditGetUnsentMessage();
const ChatDraft& CtChatEditGetUnsentName();

// The names that the name box suggests: the last 8 partners of whispers, the party, then friends and guild members who
// are online. They are coded strings in a row, each with its terminator.
void CtChatEditAddPartner(std::u16string_view name);
const char16_t* CtChatEditGetLastPartner();  // null: no whisper yet
void CtChatEditRebuildNames();
std::u16string_view CtChatEditGetRecentNames();
constexpr UiEventCode<std::u16string_view> kChatNamesChanged{0x1000007D};
