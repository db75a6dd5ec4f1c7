// Checks what the player types in the chat, and sends it or runs it as a command.
#pragma once

#include <string>

#include "Client/ChatLine.h"

struct GmChatDraft {
    ChatChannel channel;
    std::u16string name;  // the recipient of a whisper
    std::u16string text;
};
constexpr uint32_t kGmChatLongestLine = 121;

char16_t GmChatGetSign(ChatChannel channel);  // a line that begins with this sign goes to the channel

// Returns the text with the channel's sign in front, unless it begins with a sign already, or is a command.
std::u16string GmChatComposeLine(const GmChatDraft& draft);
uint32_t GmChatGetTextLimit(const GmChatDraft& draft);  // how many characters the text may have

struct GmChatVerdict {
    uint32_t faults;              // GmChatTextFault
    std::vector<uint32_t> marks;  // for each letter of the text, 1 if it can't be sent; empty if all can
};
GmChatVerdict GmChatValidate(const GmChatDraft& draft);

enum class GmChatOutcome { kEmpty, kCommand, kSent };  // kCommand: the client has run the line as a command
GmChatOutcome GmChatSendLine(const GmChatDraft& draft);
