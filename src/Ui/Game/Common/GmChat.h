// What other windows need from the chat.
#pragma once

#include <string_view>

#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Engine/Graphics/GrTypes.h"

// Whether the player holds the report key. While the key is held, a click on a bar, a skill or an agent reports it to
// the party. Always false for observers.
bool GmIsReportKeyDown();

GrArgb GmChatChannelColor(uint32_t channel);      // the colour of the message
GrArgb GmChatChannelTextColor(uint32_t channel);  // the colour of the speaker's name
float GmChatLineSpacing();

// Returns a line of the chat: the speaker's name, then the message. Markup in a name has no effect.
CodedString GmChatTextOfLine(const ChCliAgentLine& line);
CodedString GmChatTextOfLine(const ChCliNamedLine& line);
CodedString GmChatTextOfLine(const ChCliPlayerLine& line);

// Inserts the text into the line that the player is typing.
constexpr UiEventCode<std::u16string_view> kGmChatInsert{0x10000187};
