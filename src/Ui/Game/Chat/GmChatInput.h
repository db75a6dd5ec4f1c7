// What becomes of the words that the player types.
#pragma once

#include <string>

#include "Client/ChatLine.h"

struct GmChatDraft {
    ChatChannel channel;
    std::u16string name;  // whom a whisper is for
    std::u16string text;
};
constexpr uint32_t kGmChatLongestLine = 121;

// With the channel's sign in front, unless the text has one of its own, or is a command.
std::u16string GmChatComposeLine(const GmChatDraft& draft);
uint32_t GmChatGetRoom(const GmChatDraft& draft);  // for the text

struct GmChatVerdict {
    uint32_t faults;              // GmChatTextFault
    std::vector<uint32_t> marks;  // 1 for each letter of the text that can't be sent; empty if there is none
};
GmChatVerdict GmChatValidate(const GmChatDraft& draft);

enum class GmChatOutcome { kEmpty, kCommand, kSent };  // the second: one that the game runs by itself
GmChatOutcome GmChatSendLine(const GmChatDraft& draft);
