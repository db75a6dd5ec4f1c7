// How any part of the game puts a line into the chat.
#pragma once

#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

enum ChatChannel : uint32_t {
    kChatAlliance = 0,
    kChatAllies = 1,  // other parties on the same side
    kChatNearby = 3,
    kChatEmote = 6,
    kChatError = 7,  // pops up, and stays out of the log
    kChatGuild = 9,
    kChatSystem = 10,
    kChatTeam = 11,
    kChatTrade = 12,
    kChatAdvice = 13,
    kChatWhisper = 14,
    kChatChannels = 15,  // those between have no meaning but their colour
};

struct ChatLine {
    ChatChannel channel;
    CodedString text;
};
constexpr UiEventCode<ChatLine> kChatLine{0x1000007E};

// Posts the line, with names in place of players' numbers. A broken text or an unknown channel is only logged.
void CommCliShowCodedText(uint32_t channel, CodedString text);
void CommCliSetPlayerNames(TextResolver names);  // for the service that knows them

TextId CommCliGetErrorText(uint32_t code);  // of a result of the login server; 0: the player isn't told
