#include <gtest/gtest.h>

#include <atomic>
#include <string>

#include "Platform/ExeIo.h"
#include "Platform/ExeSocket.h"

namespace {

std::u16string Text(const SocketAddress& address, ExeAddrFormat format) {
    char16_t text[32];
    return {text, ExeAddrToString(address, text, 32, format)};
}

TEST(ExeAddr, ReadsAddressesWithAndWithoutAPort) {
    const struct {
        const char16_t* text;
        const char16_t* address;  // empty: invalid
    } cases[] = {
        {u"10.0.0.1:6112", u"10.0.0.1:6112"},
        {u" \t10.0.0.1 and more", u"10.0.0.1:80"},
        {u"10.0", u"10.0.0.0:80"},
        {u"010.1.0x10.1", u"8.1.16.1:80"},
        {u"0.0.0.0", u""},
        {u"1.2.3.256", u""},
        {u"1.2.3.4.5", u""},
        {u"1..2", u""},
        {u"1.2.3.4:0", u""},
        {u"1.2.3.4:70000", u""},
        {u"localhost", u""},
        {u"", u""},
    };
    for (const auto& [text, expected] : cases) {
        SocketAddress address;
        EXPECT_EQ(ExeAddrParse(address, text, 80) ? Text(address, ExeAddrFormat::kHostAndPort) : u"", expected);
    }
}

std::atomic<int> s_answers;
std::u16string s_first;
void Note(UserWord, const char16_t* host, uint32_t count, const SocketAddress* addresses) {
    s_first = std::u16string(host) + u' ' + (count ? Text(addresses[0], ExeAddrFormat::kHostAndPort) : u"none");
    ++s_answers;
}

TEST(ExeAddr, FindsHostsByName) {
    const struct {
        const char16_t* host;
        const char16_t* answer;
    } cases[] = {
        {u"localhost", u"localhost 127.0.0.1:80"},
        {u"localhost:81", u"localhost:81 127.0.0.1:81"},
        {u"no host", u"no host none"},
    };
    for (const auto& [host, answer] : cases) {
        s_answers = 0;
        uint32_t id;
        ExeAddrLookup(id, Note, host, 80, 0);
        EXPECT_EQ(id % 2, 1u);
        while (!s_answers) ExeSleep(1);
        EXPECT_EQ(s_first, answer);
    }
}

TEST(ExeAddr, ACancelledLookUpIsStillAnsweredOnce) {
    s_answers = 0;
    uint32_t ids[4];
    for (uint32_t& id : ids) ExeAddrLookup(id, Note, u"unheard-of.invalid", 80, 0);
    ExeAddrLookupCancel(Note, ids[2]);
    ExeAddrLookupCancel(Note, 0);
    while (s_answers < 4) ExeSleep(1);
    ExeSleep(50);
    EXPECT_EQ(s_answers, 4);
}

}  // namespace
