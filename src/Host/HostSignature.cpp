#include "Host/HostSignature.h"

#include <sodium.h>

bool HostSignatureIsValid(std::span<const uint8_t> data, std::span<const uint8_t, 64> signature,
                          std::span<const uint8_t, 32> publicKey) {
    return crypto_sign_verify_detached(signature.data(), data.data(), data.size(), publicKey.data()) == 0;
}
