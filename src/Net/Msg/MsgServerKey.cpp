// The public half of the servers' key. A client for other servers is built with their key in this file. The private
// half of this key is public, too: it belongs to the stand-in servers that come with the program.
#include "Net/Msg/Msg.h"
#include "Net/Msg/MsgKey.h"

namespace {

consteval std::array<uint8_t, 64> Number(const char (&hex)[129]) {
    auto digit = [](char c) { return c <= '9' ? c - '0' : c - 'a' + 10; };
    std::array<uint8_t, 64> bytes{};
    for (size_t i = 0; i < 64; ++i) bytes[63 - i] = uint8_t(digit(hex[2 * i]) << 4 | digit(hex[2 * i + 1]));
    return bytes;
}

constexpr MsgKeyParams kServerKey = {
    .version = 1,
    .generator = 2,
    .prime = Number("a44e4f7f93391799dc40009ff1b4b33d32cbb526bea1b113fbd281274266979"
                    "790c2a53e2060f8291e562ebe22791fb2b95ba399a6f639bd6eb434d99920b667"),
    .serverPublic = Number("132ca9ff5cabbbb50ba033faf122c95b9b5ee48730347893925c60b0ee3d9ae"
                           "e6b69a3f4022818d299fa038d3538b6a17e2ccecf453652b307201feb912f6406"),
};

}  // namespace

const MsgKeyParams& MsgServerKeyParams() { return kServerKey; }
