// The RC4 cipher, and keys for it (Cpt.h).
#include <bit>
#include <cstring>
#include <utility>

#include "Base/crypt/Cpt.h"
#include "Base/crypt/CptShared.h"

namespace {

constexpr uint32_t kHandleKey = HandleKey("cryp");

struct KeyObject : HandleObject {
    explicit KeyObject(std::span<const uint8_t> key) : stream(key) {}
    CptRc4 stream;
};

}  // namespace

CptRc4::CptRc4(std::span<const uint8_t> key) {
    EdCheck(!key.empty());
    for (uint32_t k = 0; k < 256; ++k) m_permutation[k] = k;
    uint8_t j = 0;
    for (uint32_t k = 0; k < 256; ++k) {
        j = uint8_t(j + m_permutation[k] + key[k % key.size()]);
        std::swap(m_permutation[k], m_permutation[j]);
    }
}

void CptRc4::Apply(std::span<const uint8_t> from, uint8_t* to) {
    uint32_t i = m_i, j = m_j;
    uint32_t* const s = m_permutation.data();
    for (uint8_t byte : from) {
        i = (i + 1) & 0xFF;
        uint32_t a = s[i];
        j = (j + a) & 0xFF;
        uint32_t b = s[j];
        s[i] = b;
        s[j] = a;
        *to++ = uint8_t(byte ^ s[(a + b) & 0xFF]);
    }
    m_i = i;
    m_j = j;
}

HCryptKey CptKeyCreate(std::span<const uint8_t> key) {
    return HandleCreate<HCryptKey>(new KeyObject(key), "HCryptKey", kHandleKey);
}

void CptKeyProcess(HCryptKey key, Array<uint8_t>& out, std::span<const uint8_t> input) {
    out.SetCount(uint32_t(input.size()));
    HandleGet<KeyObject>(key, kHandleKey)->stream.Apply(input, out.Data());
}

std::array<uint8_t, 20> CptKeyDerive(std::span<const uint8_t> bytes) {
    EdCheck(!bytes.empty());
    // Repeats short input, and folds the rest of long input into the first 20 bytes.
    std::array<uint8_t, 20> key;
    for (size_t i = 0; i < key.size(); ++i) key[i] = bytes[i % bytes.size()];
    for (size_t i = key.size(); i < bytes.size(); ++i) key[i % key.size()] ^= bytes[i];

    // Mixes the bytes with steps like those of SHA-1.
    CptDigest words = std::bit_cast<CptDigest>(key);
    auto [a, b, c, d, e] = words;
    for (uint32_t constant : kCptDeriveConstants) {
        uint32_t next = std::rotl(a, 5) + (d ^ (b & (c ^ d))) + e + constant;
        e = d;
        d = c;
        c = std::rotl(b, 30);
        b = a;
        a = next;
    }
    const CptDigest mixed = {a, b, c, d, e};
    for (size_t i = 0; i < words.size(); ++i) words[i] += mixed[i];
    return std::bit_cast<std::array<uint8_t, 20>>(words);
}
