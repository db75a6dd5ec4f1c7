// The connections' Diffie-Hellman key agreement and their RC4 cipher, in the form that the servers use.
#pragma once

#include <array>

#include "Base/crypt/Cpt.h"

using MsgSecret = std::array<uint8_t, 20>;

// What both sides know before they connect. All numbers are little-endian.
struct MsgKeyParams {
    uint32_t version;  // always 1
    uint32_t generator;
    std::array<uint8_t, 64> prime;
    std::array<uint8_t, 64> serverPublic;
};

struct MsgKeyExchange {
    MsgSecret secret;             // the part of the shared secret that the connection's key is made from
    Array<uint8_t> clientPublic;  // at most 64 bytes
};
MsgKeyExchange MsgKeyExchangeCompute(const MsgKeyParams& params, std::span<const uint8_t, 20> seed);

// Returns the cipher for one direction. Both directions begin with the same key.
CptRc4 MsgCipherInit(const MsgSecret& key);
