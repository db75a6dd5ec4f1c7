#include "Net/Msg/MsgKey.h"

#include <bit>
#include <cstring>
#include <utility>

MsgSecret MsgMixKey(const MsgSecret& key) {
    uint32_t w[5];
    memcpy(w, key.data(), sizeof w);
    static constexpr uint32_t kAdded[5] = {0x243F6A88, 0x85A308D3, 0x13198A2E, 0x03707344, 0xA4093822};
    for (int i = 0; i < 5; ++i) w[i] += kAdded[i];
    w[1] ^= std::rotl(w[0], 7);
    w[2] ^= std::rotl(w[1], 13);
    w[3] ^= std::rotl(w[2], 17) & 0x299F31D0;
    w[4] ^= std::rotl(w[3], 23);
    MsgSecret mixed;
    memcpy(mixed.data(), w, sizeof w);
    return mixed;
}

MsgCipher::MsgCipher(const MsgSecret& key) {
    MsgSecret mixed = MsgMixKey(key);
    for (int k = 0; k < 256; ++k) m_permutation[k] = uint8_t(k);
    uint8_t j = 0;
    for (int k = 0; k < 256; ++k) {
        j += m_permutation[k] + mixed[k % mixed.size()];
        std::swap(m_permutation[k], m_permutation[j]);
    }
}

void MsgCipher::Apply(std::span<const uint8_t> from, uint8_t* to) {
    for (uint8_t byte : from) {
        uint8_t a = m_permutation[++m_i];
        uint8_t b = m_permutation[m_j += a];
        m_permutation[m_i] = b;
        m_permutation[m_j] = a;
        *to++ = byte ^ m_permutation[uint8_t(a + b)];
    }
}
