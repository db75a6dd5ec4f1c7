#include "Host/HostSignature.h"

#include <elf.h>
#include <sodium.h>

#include <cstring>

extern const Elf64_Ehdr __ehdr_start;  // this program's own header, defined by the linker

bool HostSignatureIsValid(std::span<const uint8_t> data, const HostSignature& signature,
                          const HostSignatureKey& publicKey) {
    return crypto_sign_verify_detached(signature.data(), data.data(), data.size(), publicKey.data()) == 0;
}

HostSignature HostSign(std::span<const uint8_t> data, const HostSignatureKey& secretKey) {
    uint8_t publicKey[crypto_sign_PUBLICKEYBYTES];
    uint8_t pair[crypto_sign_SECRETKEYBYTES];  // the library signs with both keys, one after the other
    crypto_sign_seed_keypair(publicKey, pair, secretKey.data());
    HostSignature signature;
    crypto_sign_detached(signature.data(), nullptr, data.data(), data.size(), pair);
    sodium_memzero(pair, sizeof pair);
    return signature;
}

HostSignatureKey HostPublicKey(const HostSignatureKey& secretKey) {
    uint8_t pair[crypto_sign_SECRETKEYBYTES];
    HostSignatureKey publicKey;
    crypto_sign_seed_keypair(publicKey.data(), pair, secretKey.data());
    sodium_memzero(pair, sizeof pair);
    return publicKey;
}

bool HostIsProgram(std::span<const uint8_t> data) {
    Elf64_Ehdr header;
    if (data.size() < sizeof header) return false;
    memcpy(&header, data.data(), sizeof header);
    // The bytes before the version are the format's name, the word size and the byte order.
    const bool isSameFormat = memcmp(header.e_ident, __ehdr_start.e_ident, EI_VERSION) == 0;
    return isSameFormat && header.e_machine == __ehdr_start.e_machine;
}
