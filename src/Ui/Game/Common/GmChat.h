// The parts of the chat that other windows use.
#pragma once

#include <string_view>

#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Engine/Graphics/GrTypes.h"

// Whether the player holds the report key: a click on a bar, a skill or an agent then tells the party about it. Always
// false for observers.
bool GmIsReportKeyDown();

GrArgb GmChatChannelColor(uint32_t channel);      // colour of the message
GrArgb GmChatChannelTextColor(uint32_t channel);  // despite its name, the colour of the speaker's name
float GmChatLineSpacing();                        // wider for East Asian languages

// A line of the chat: the speaker's name, then the message. Names can't act as markup.
CodedString GmChatTextOfLine(const ChCliAgentLine& line);
CodedString GmChatTextOfLine(const ChCliNamedLine& line);
CodedString GmChatTextOfLine(const ChCliPlayerLine& line);

constexpr UiEventCode<std::u16string_view> kGmChatInsert{0x10000187};  // appended to what the player is typing
