// Makes a received line fit to be shown. Up to "<quote>" it is the game's own markup, such as the sender's name as
// link 1; what follows are another player's words. These are filtered and quoted, and where they hold a template as
// "[Healer;OQAAAAAAAAAAAAAA]", that becomes a link.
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
