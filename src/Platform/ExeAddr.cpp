// Network addresses as text and as numbers (ExeSocket.h).
#include <bit>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Str.h"
#include "Platform/ExeSocket.h"

static_assert(std::endian::native == std::endian::little, "network byte order is the other one");

namespace {

uint16_t SwapPort(uint16_t port) { return uint16_t(port << 8 | port >> 8); }

// Reads up to four numbers with dots between them. Missing numbers are 0. Moves `text` to the end of the address.
bool ParseIpv4(const char16_t*& text, uint32_t& address) {
    address = 0;
    for (int part = 0; part < 4; ++part) {
        if (!CharIsDigit(*text)) return false;
        uint32_t value = StrToUIntW(text, &text);
        if (value > 255) return false;
        address |= value << 8 * part;
        if (!*text || *text == ':' || CharIsWhitespace(*text)) return address != 0;  // no host has the address 0.0.0.0
        if (*text++ != '.') return false;
    }
    return false;  // there is a dot after the fourth number
}

}  // namespace

bool ExeAddrParse(SocketAddress& address, const char16_t* text, uint32_t defaultPort) {
    address = {};
    while (CharIsWhitespace(*text)) ++text;
    uint32_t host;
    if (!ParseIpv4(text, host)) return false;
    uint32_t port = *text == ':' ? StrToUIntW(text + 1) : defaultPort;
    if (port == 0 || port > 0xFFFF) return false;
    address = {.family = kSocketIpv4, .port = SwapPort(uint16_t(port)), .address = host, .zero = {}};
    return true;
}

size_t ExeAddrToString(const SocketAddress& address, char16_t* out, size_t size, ExeAddrFormat format) {
    uint32_t host = address.address;
    char text[16];
    StrPrintfA(text, sizeof text, "%u.%u.%u.%u", host & 0xFF, host >> 8 & 0xFF, host >> 16 & 0xFF, host >> 24);
    switch (format) {
        case ExeAddrFormat::kHost: return StrPrintfW(out, size, u"%S", text);
        case ExeAddrFormat::kHostAndPort: return StrPrintfW(out, size, u"%S:%u", text, ExeAddrGetPort(address));
    }
    EdAssert("");
}

int ExeAddrCompare(const SocketAddress& a, const SocketAddress& b) {
    return a.address != b.address ? int(a.address - b.address) : a.port - b.port;
}
bool ExeAddrSameHost(const SocketAddress& a, const SocketAddress& b) { return a.address == b.address; }

uint16_t ExeAddrGetPort(const SocketAddress& address) { return SwapPort(address.port); }
void SocketHtons(uint16_t port, SocketAddress& address) { address.port = SwapPort(port); }
