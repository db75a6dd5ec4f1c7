#include "Client/ChatLine.h"

#include "Base/rtl/Log.h"

namespace {

TextResolver s_playerNames = [](uint32_t) -> CodedString { return nullptr; };

}  // namespace

void CommCliShowCodedText(uint32_t channel, CodedString text) {
    if (channel >= kChatChannels || !TextIsCodedString(text))
        return LogPrintf(kLogProblem, "Chat: a broken line on channel %u is not shown", channel);
    FrameBroadcast(kChatLine, {ChatChannel(channel), TextReplaceParams(text, kPlayer1, kPlayer3, s_playerNames)});
}

void CommCliSetPlayerNames(TextResolver names) { s_playerNames = names; }

TextId CommCliGetErrorText(uint32_t code) {
    constexpr std::pair<uint32_t, TextId> kTexts[] = {
        {2, 1646},  {23, 501},  {36, 499}, {37, 500},   {44, 1268},  {52, 1922},  {53, 1920},   {54, 1921},
        {55, 1918}, {65, 1924}, {91, 502}, {117, 1919}, {118, 1646}, {123, 1294}, {231, 83574},
    };
    for (auto [known, text] : kTexts)
        if (known == code) return text;
    return 0;
}
