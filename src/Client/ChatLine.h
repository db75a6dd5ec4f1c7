// Puts lines into the chat, from any part of the game.
#pragma once

#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

enum ChatChannel : uint32_t {
    kChatAlliance = 0,
    kChatAllies = 1,  // other parties on the same side
    kChatNearby = 3,
    kChatEmote = 6,
    kChatError = 7,  // pops up on the screen, and isn't kept in the log
    kChatGuild = 9,
    kChatSystem = 10,
    kChatTeam = 11,
    kChatTrade = 12,
    kChatAdvice = 13,
    kChatWhisper = 14,
    kChatChannels = 15,  // channels without a name here, such as 2, only have a colour
};

struct ChatLine {
    ChatChannel channel;
    CodedString text;
};
constexpr UiEventCode<ChatLine> kChatLine{0x1000007E};

// Posts the line, with names in place of players' numbers. If the text is broken or the channel is unknown, this only
// writes to the log.
void CommCliShowCodedText(uint32_t channel, CodedString text);
void CommCliSetPlayerNames(TextResolver names);  // `names` returns the name for a player's number

TextId CommCliGetErrorText(uint32_t code);  // `code`: a result from the login server; 0: there is nothing to show
