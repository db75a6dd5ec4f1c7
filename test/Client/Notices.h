// Records the notices and chat lines of the game state, for tests of the services.
#pragma once

#include <ostream>
#include <string>
#include <vector>

#include "Client/ChatLine.h"

// A notice without its record. Failures show its code, which leads to its name: git grep -i 0x1000011f src
struct Notice {
    template <class Record, class Result>
    Notice(UiEventCode<Record, Result> notice) : code(notice.code) {}
    bool operator==(const Notice&) const = default;
    friend void PrintTo(Notice notice, std::ostream* out) { *out << "0x" << std::hex << notice.code << std::dec; }

    uint32_t code;
};
using Notices = std::vector<Notice>;

// Records the notices in the order of their arrival.
//
//     EXPECT_EQ(trail.Take(), (Notices{kFriendAdded, kFriendRemoved}));
class NoticeTrail {
public:
    NoticeTrail() {
        for (uint32_t code = 0x10000001; code < 0x10000170; ++code)
            m_listener.ListenToCode(code,
                                    [this, code](const void*, void*) { m_notices.push_back(UiEventCode<>{code}); });
    }
    Notices Take() { return std::exchange(m_notices, {}); }  // returns the notices since the last call

private:
    Notices m_notices;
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
