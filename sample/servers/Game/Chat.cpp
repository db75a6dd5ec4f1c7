#include "sample/servers/Game/Chat.h"

#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Guild.h"
#include "sample/servers/Game/Party.h"

namespace {

using namespace GameMessages;

enum Channel : uint32_t { kAlliance = 0, kNearby = 3, kGuild = 9, kTeam = 11, kTrade = 12 };

// Keeps typed text from ending the coded string, and from being read as markup.
std::u16string Escape(std::u16string_view text) {
    std::u16string escaped;
    for (char16_t c : text) {
        if (c == '[' || c == ']' || c == '\\') escaped += u'\\';
        escaped += std::max(c, u' ');  // control characters become spaces
    }
    return escaped;
}

}  // namespace

void Chat::OnEnter() { TellFriendsOfNewMap(m_world, m_player); }

// The first character of a line says who gets it.
void Chat::OnMessage(const ClientMessage& message) {
    constexpr uint32_t kTextNoSuchCommand = 100253, kTextNobodyHeard = 100270;
    constexpr uint32_t kLogInAgain = 123;  // makes the client repeat its login
    if (message.id != kSay || message.Text(0).empty()) return;
    const std::u16string_view line = message.Text(0), rest = line.substr(1);
    switch (line[0]) {
        case '!': return Say(kNearby, rest);
        case '@': return Say(kGuild, rest);
        case '#': return Say(kTeam, rest);
        case '$': return Say(kTrade, rest);
        case '%': return Say(kAlliance, rest);
        case '"': {  // a whisper: NAME,TEXT. Without a comma, everything counts as the name, and nobody has such a name
            const size_t comma = rest.find(',');
            const auto text = comma == rest.npos ? std::u16string_view() : rest.substr(comma + 1);
            const bool isLoggedIn = Whisper(m_world, m_player, std::u16string(rest.substr(0, comma)), text);
            if (isLoggedIn) return;
            Notify(m_player, EncodeText(kTextNobodyHeard));
            return Send(Message(kWhisperResult).U32(kLogInAgain).U32(0).CountedText(u"").CountedText(u""));
        }
        case '/':
            for (const auto& service : m_player.services)
                if (service->OnCommand(rest)) return;
            return Notify(m_player, EncodeText(kTextNoSuchCommand));
        default: return Say(kNearby, line);
    }
}

void Chat::Say(uint32_t channel, std::u16string_view text) {
    const bool isForGuild = channel == kGuild || channel == kAlliance;  // the allied guilds have no players
    if (isForGuild && !m_player.Get<Guild>().IsMember()) return;
    const Bytes speaker =
        isForGuild ? Message(kNamedLine).U8(channel).CountedText(m_player.character.name).CountedText(Guild::kTag)
                   : Message(kPlayerLine).U16(m_player.number).U8(channel);
    for (Player* listener : channel == kTeam ? m_player.Get<Party>().MembersInMap() : m_world.players) {
        if (!listener->hasEntered) continue;
        const bool hears = isForGuild ? listener->Get<Guild>().IsMember() : listener->map == m_player.map;
        if (!hears) continue;
        BeginChatLine(*listener, EncodeWords(Escape(text)));
        listener->Tell(speaker);
    }
}
