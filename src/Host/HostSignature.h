// Signatures. They tell the program which other programs it can trust.
#pragma once

#include <array>
#include <cstdint>
#include <span>

// Ed25519 signatures. Data passes the check only if it was signed with the secret key that belongs to `publicKey`.
using HostSignatureKey = std::array<uint8_t, 32>;
using HostSignature = std::array<uint8_t, 64>;
bool HostSignatureIsValid(std::span<const uint8_t> data, const HostSignature& signature,
                          const HostSignatureKey& publicKey);
HostSignature HostSign(std::span<const uint8_t> data, const HostSignatureKey& secretKey);
HostSignatureKey HostPublicKey(const HostSignatureKey& secretKey);  // any 32 random bytes can be a secret key

bool HostIsProgram(std::span<const uint8_t> data);  // whether `data` is a program or a library for this machine
