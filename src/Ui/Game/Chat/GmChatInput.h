// Checks what the player types in the chat, and then sends the text or runs it as a command.
#pragma once

#include <string>

#include "Client/ChatLine.h"

struct GmChatDraft {
    ChatChannel channel;
    std::u16string name;  // the recipient of a whisper
    std::u16string text;
};
constexpr uint32_t kGmChatLongestLine = 121;

// Returns the text with the channel's sign in front. A text that begins with a sign or is a command stays as it is.
std::u16string GmChatComposeLine(const GmChatDraft& draft);
uint32_t GmChatGetRoom(const GmChatDraft& draft);  // returns how many characters the text may have

struct GmChatVerdict {
    uint32_t faults;              // a mask of GmChatTextFault
    std::vector<uint32_t> marks;  // for each letter of the text, 1 if it can't be sent; empty: all letters can be sent
};
GmChatVerdict GmChatValidate(const GmChatDraft& draft);

enum class GmChatOutcome { kEmpty, kCommand, kSent };  // kCommand: the client has run the line as a command
GmChatOutcome GmChatSendLine(const GmChatDraft& draft);
