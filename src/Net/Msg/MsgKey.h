// The key agreement and the cipher of the connections, as servers speak them.
#pragma once

#include <array>

#include "Base/crypt/Cpt.h"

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
    MsgSecret secret;             // the part of the shared number that makes the connection's key
    Array<uint8_t> clientPublic;  // at most 64 bytes
};
MsgKeyExchange MsgKeyExchangeCompute(const MsgKeyParams& params, std::span<const uint8_t, 20> seed);

// The cipher of one direction. Both start under the same key.
CptRc4 MsgCipherInit(const MsgSecret& key);
