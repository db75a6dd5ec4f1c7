#include "Net/Msg/MsgKey.h"

#include <algorithm>
#include <bit>

#include "Base/crypt/BigNum.h"

MsgKeyExchange MsgKeyExchangeCompute(const MsgKeyParams& params, std::span<const uint8_t, 20> seed) {
    BigNum prime = BigNumInitBytes(params.prime);
    Array<uint32_t> state = BigNumInitBytes(seed).digits;
    BigNum exponent = BigNumRandom(512, state);
    BigNum shared = BigNumModExp(BigNumInitBytes(params.serverPublic), exponent, prime);

    MsgKeyExchange exchange;
    exchange.clientPublic = BigNumGetBytes(BigNumModExp(BigNumInitU32(params.generator), exponent, prime));
    Array<uint8_t> bytes = BigNumGetBytes(shared);
    exchange.secret = {};
    std::copy_n(bytes.Data(), std::min<size_t>(bytes.Count(), exchange.secret.size()), exchange.secret.data());
    return exchange;
}

CptRc4 MsgCipherInit(const MsgSecret& key) {
    // The servers mix the key in the same way. The numbers, including the mask, are digits of pi.
    auto words = std::bit_cast<std::array<uint32_t, 5>>(key);
    static constexpr uint32_t kAdded[5] = {0x243F6A88, 0x85A308D3, 0x13198A2E, 0x03707344, 0xA4093822};
    for (int i = 0; i < 5; ++i) words[i] += kAdded[i];
    words[1] ^= std::rotl(words[0], 7);
    words[2] ^= std::rotl(words[1], 13);
    words[3] ^= std::rotl(words[2], 17) & 0x299F31D0;
    words[4] ^= std::rotl(words[3], 23);
    return CptRc4(std::bit_cast<MsgSecret>(words));
}
