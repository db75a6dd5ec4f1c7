#include "sample/servers/Game/Chat.h"

void Chat::OnMessage(const ClientMessage& message) {
    constexpr std::u16string_view kChannels = u"!@#$%";  // what a line begins with
    constexpr uint32_t kNearby = 3;                      // a channel
    if (message.id != 103) return;
    std::u16string_view text = message.Text(0);
    if (text.starts_with(u'/'))
        for (const auto& service : m_player.services)
            if (service->OnCommand(text.substr(1))) return;
    if (!text.empty() && kChannels.find(text[0]) != kChannels.npos) text = text.substr(1);
    SendToMap(Bytes().U16(93).CountedText(EncodeWords(text)));
    SendToMap(Bytes().U16(97).U16(m_player.number).U8(kNearby));
}
