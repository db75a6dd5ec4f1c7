// SHA-1 and the RC4 stream cipher, as our protocols and content files need them.
#pragma once

#include <array>
#include <initializer_list>
#include <span>

#include "Base/rtl/Array.h"
#include "Base/rtl/Handle.h"

// A digest consists of five native words, and is sent to peers in this form. The standard's digest has the bytes of
// each word in the opposite order, the most significant one first.
using CptDigest = std::array<uint32_t, 5>;

struct CptPiece {
    const void* data;
    size_t size;
};
CptDigest CptHash(std::initializer_list<CptPiece> pieces);  // hashes the pieces as if they were joined
CptDigest CptHashBuffer(const void* data, size_t size);

// Hashes data that arrives in parts.
struct CptSha1 {
    CptDigest digest;
    uint64_t size;
    uint8_t block[64];
};
void CptSha1Init(CptSha1& sha);
void CptSha1Update(CptSha1& sha, const void* data, size_t size);
CptDigest CptSha1Final(CptSha1& sha);

// Apply both encrypts and decrypts. Both sides must pass the bytes in the same order, as the key stream moves on with
// each byte.
class CptRc4 {
public:
    explicit CptRc4(std::span<const uint8_t> key);
    void Apply(std::span<const uint8_t> from, uint8_t* to);  // `to` may be the same buffer

private:
    uint32_t m_i = 0;
    uint32_t m_j = 0;
    std::array<uint32_t, 256> m_permutation;
};

// An RC4 stream behind a handle.
struct HCryptKeyRec : HandleRec {};
using HCryptKey = HCryptKeyRec*;
HCryptKey CptKeyCreate(std::span<const uint8_t> key);
void CptKeyProcess(HCryptKey key, Array<uint8_t>& out, std::span<const uint8_t> input);

// Derives a key from any number of bytes, but at least one. Anyone who has the bytes can compute the key.
std::array<uint8_t, 20> CptKeyDerive(std::span<const uint8_t> bytes);
