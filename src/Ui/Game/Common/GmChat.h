// What other windows need of the chat.
#pragma once

#include <string_view>

#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Engine/Graphics/GrTypes.h"

// While this key is held, a click on a bar, a skill or an agent tells the party about it. Never for an observer.
bool GmIsReportKeyDown();

GrArgb GmChatChannelColor(uint32_t channel);      // of what is said
GrArgb GmChatChannelTextColor(uint32_t channel);  // of who says it
float GmChatLineSpacing();

// What somebody has said, behind the name. No name acts as markup.
CodedString GmChatTextOfLine(const ChCliAgentLine& line);
CodedString GmChatTextOfLine(const ChCliNamedLine& line);
CodedString GmChatTextOfLine(const ChCliPlayerLine& line);

constexpr UiEventCode<std::u16string_view> kGmChatInsert{0x10000187};  // at the end of what the player is typing
