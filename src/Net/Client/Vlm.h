// Encrypts a text so that only the store's server can read it: RSA with OAEP padding over SHA-1, as that server
// expects.
#pragma once

#include <array>
#include <span>

#include "Base/rtl/Types.h"

constexpr size_t kVlmSealedSize = 256;
using VlmNumber = std::array<uint8_t, kVlmSealedSize>;  // big-endian

struct VlmPublicKey {
    VlmNumber modulus;
    uint32_t exponent;
};
const VlmPublicKey& VlmGetStoreEncryptionKey();  // the store's public key, which is built into the program

// Encrypts the two texts, with a colon between them. As UTF-8 they may take up to 213 bytes; more is fatal.
VlmNumber VlmEncryptText(const char16_t* text1, const char16_t* text2,
                         const VlmPublicKey& key = VlmGetStoreEncryptionKey());

// The steps of VlmEncryptText.
std::array<uint8_t, 20> VlmSha1(std::span<const uint8_t> data);                // in the byte order of the standard
void VlmMgf1(std::span<const uint8_t> seed, std::span<uint8_t> target);        // masks the target, or unmasks it
void VlmOaepEncode(std::span<uint8_t> out, std::span<const uint8_t> message);  // `out` must be at least 42 bytes longer
