// SHA-1 (Cpt.h).
#include <algorithm>
#include <bit>
#include <cstring>

#include "Base/crypt/Cpt.h"

namespace {

uint32_t ReadWord(const uint8_t* bytes) {
    uint32_t word;
    memcpy(&word, bytes, sizeof word);
    return __builtin_bswap32(word);
}

void Transform(CptDigest& digest, const uint8_t* block) {
    uint32_t words[80];
    for (int i = 0; i < 16; ++i) words[i] = ReadWord(block + 4 * i);
    for (int i = 16; i < 80; ++i) words[i] = std::rotl(words[i - 3] ^ words[i - 8] ^ words[i - 14] ^ words[i - 16], 1);

    uint32_t a = digest[0], b = digest[1], c = digest[2], d = digest[3], e = digest[4];
    auto step = [&](uint32_t mixed, uint32_t constant, uint32_t word) {
        uint32_t next = std::rotl(a, 5) + mixed + e + constant + word;
        e = d;
        d = c;
        c = std::rotl(b, 30);
        b = a;
        a = next;
    };
    for (int i = 0; i < 20; ++i) step(d ^ (b & (c ^ d)), 0x5A827999, words[i]);
    for (int i = 20; i < 40; ++i) step(b ^ c ^ d, 0x6ED9EBA1, words[i]);
    for (int i = 40; i < 60; ++i) step((b & c) | (d & (b | c)), 0x8F1BBCDC, words[i]);
    for (int i = 60; i < 80; ++i) step(b ^ c ^ d, 0xCA62C1D6, words[i]);
    digest[0] += a;
    digest[1] += b;
    digest[2] += c;
    digest[3] += d;
    digest[4] += e;
}

}  // namespace

CptDigest CptHash(std::initializer_list<CptPiece> pieces) {
    CptSha1 sha;
    CptSha1Init(sha);
    for (const CptPiece& piece : pieces) CptSha1Update(sha, piece.data, piece.size);
    return CptSha1Final(sha);
}

CptDigest CptHashBuffer(const void* data, size_t size) { return CptHash({{data, size}}); }

void CptSha1Init(CptSha1& sha) {
    sha.digest = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
    sha.size = 0;
}

void CptSha1Update(CptSha1& sha, const void* data, size_t size) {
    EdCheck(data || !size);
    const uint8_t* bytes = static_cast<const uint8_t*>(data);
    while (size) {
        size_t used = sha.size % sizeof sha.block;
        size_t count = std::min(size, sizeof sha.block - used);
        if (count == sizeof sha.block) {  // a whole block needn't be copied
            Transform(sha.digest, bytes);
        } else {
            memcpy(sha.block + used, bytes, count);
            if (used + count == sizeof sha.block) Transform(sha.digest, sha.block);
        }
        sha.size += count;
        bytes += count;
        size -= count;
    }
}

CptDigest CptSha1Final(CptSha1& sha) {
    const uint64_t bits = __builtin_bswap64(8 * sha.size);
    const uint8_t padding[64] = {0x80};
    size_t used = sha.size % sizeof sha.block;
    // Fills the block up to its last 8 bytes, which hold the size. If the data reaches them, this takes another block.
    size_t end = used < 56 ? 56 : 64 + 56;
    CptSha1Update(sha, padding, end - used);
    CptSha1Update(sha, &bits, sizeof bits);
    return sha.digest;  // native words, unlike the input and the size (CptDigest)
}
