// Records the notices and chat lines of the game state, for tests of the services.
#pragma once

#include <string>
#include <vector>

#include "Client/ChatLine.h"

// The notices in the order of their arrival, as the last digits of their codes.
using Codes = std::vector<uint32_t>;
class NoticeTrail {
public:
    NoticeTrail() {
        for (uint32_t code = 1; code < 0x170; ++code)
            m_listener.ListenToCode(0x10000000 + code, [this, code](const void*, void*) { m_codes.push_back(code); });
    }
    Codes Take() { return std::exchange(m_codes, {}); }  // returns the notices since the last call

private:
    Codes m_codes;
    NoticeListener m_listener;
};

using ChatLines = std::vector<std::pair<uint32_t, std::u16string>>;  // channels and coded texts
class ChatTrail {
public:
    ChatTrail() {
        m_listener.Listen(kChatLine, [this](const ChatLine& line) { m_lines.emplace_back(line.channel, line.text); });
    }
    ChatLines Take() { return std::exchange(m_lines, {}); }

private:
    ChatLines m_lines;
    NoticeListener m_listener;
};
