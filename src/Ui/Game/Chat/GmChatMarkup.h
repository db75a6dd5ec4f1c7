// Prepares a received line for the screen. Up to "<quote>", the line is the game's own markup, such as the sender's
// name as link 1. The rest was written by a player. It is filtered and quoted, and a template such as
// "[Healer;OQAAAAAAAAAAAAAA]" becomes a link.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "Client/Account/AcctTemplate.h"

constexpr uint32_t kGmChatSenderLink = 1, kGmChatFirstTemplateLink = 2;

struct GmChatTemplateLink {
    TemplateKind kind;
    std::u16string name, code;
};
struct GmChatMarkup {
    std::u16string text;  // empty: the filter suppresses the line
    std::vector<GmChatTemplateLink> links;
};
using GmChatLinkLabels = std::array<std::u16string, 2>;  // by TemplateKind

GmChatMarkup GmChatMarkUp(std::u16string_view line, uint32_t channel, const GmChatLinkLabels& labels,
                          uint32_t filterLevel);
