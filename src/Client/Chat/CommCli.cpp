// The part of Chat.h that sends lines.
#include <array>

#include "Client/Chat/Chat.h"
#include "Client/Service.h"
#include "Net/Client/GcFriend.h"

namespace {

using namespace MsgTable;

// The latest lines that were sent. If one was meant for the login server, the game server sends back its index in
// `lines`, and the client passes the line on.
struct SentLines {
    std::array<std::u16string, 16> lines;
    size_t next = 0;
} s_sent;

void OnLineForLoginServer(uint32_t slot) {
    if (slot < s_sent.lines.size() && !s_sent.lines[slot].empty()) GcSendFilterText(s_sent.lines[slot].c_str());
}

constexpr uint16_t kSay = 103;
using Sends = SendTable<S<kSay, Str<138>, Agent>>;
constexpr MsgRecvDef kReceives[] = {R<263, OnLineForLoginServer, U32>};

}  // namespace

void CommCliRegister() {
    GameMsgJoin(Sends::kRows, kReceives);
    ServiceAddMapReset(ServiceResetTurn::kChat, CommCliReset);
}

void CommCliReset() { s_sent = {}; }

void CommCliSendText(const char16_t* text, uint32_t targetAgent) {
    s_sent.lines[s_sent.next] = text;
    s_sent.next = (s_sent.next + 1) % s_sent.lines.size();
    GameMsgSend<Sends, kSay>(text, targetAgent);
}

std::u16string CtApiCopyUntilBracket(std::u16string_view text, size_t size) {
    constexpr char16_t kWhiteSpace[] = u" \t\n\v\f\r";
    EdCheck(size > 0);
    size_t end = 0;
    while (true) {
        const size_t word = text.find_first_not_of(kWhiteSpace, end);
        if (word == text.npos || text[word] == '(' || text[word] == '[') break;
        end = text.find_first_of(kWhiteSpace, word);  // npos after the last word
    }
    return std::u16string(text.substr(0, std::min(end, size - 1)));
}
