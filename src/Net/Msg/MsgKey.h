// The key agreement and the cipher of the connections, as servers speak them.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "Base/rtl/Types.h"

using MsgSecret = std::array<uint8_t, 20>;

// What both sides know before they connect. All numbers are little-endian.
struct MsgKeyParams {
    uint32_t version;  // 1
    uint32_t generator;
    std::array<uint8_t, 64> prime;
    std::array<uint8_t, 64> serverPublic;
};
const MsgKeyParams& MsgServerKeyParams();  // this build's

struct MsgKeyExchange {
    MsgSecret secret;                   // the part of the shared number that makes the connection's key
    std::vector<uint8_t> clientPublic;  // at most 64 bytes
};
MsgKeyExchange MsgKeyExchangeCompute(const MsgKeyParams& params, std::span<const uint8_t, 20> seed);

// RC4 under a key that both sides mix first. The same step enciphers and deciphers.
class MsgCipher {
public:
    MsgCipher() = default;
    explicit MsgCipher(const MsgSecret& key);

    void Apply(std::span<const uint8_t> from, uint8_t* to);  // may be the same place

private:
    std::array<uint8_t, 256> m_permutation;
    uint8_t m_i = 0;
    uint8_t m_j = 0;
};
MsgSecret MsgMixKey(const MsgSecret& key);
