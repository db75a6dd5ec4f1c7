// What makes a program trustworthy.
#pragma once

#include <array>
#include <cstdint>
#include <span>

// Ed25519: data that was signed with a secret key passes under the public key that belongs to it, and nothing else
// does.
using HostKeyBytes = std::array<uint8_t, 32>;
using HostSignature = std::array<uint8_t, 64>;
bool HostSignatureIsValid(std::span<const uint8_t> data, const HostSignature& signature, const HostKeyBytes& publicKey);
HostSignature HostSign(std::span<const uint8_t> data, const HostKeyBytes& secretKey);
HostKeyBytes HostPublicKey(const HostKeyBytes& secretKey);  // any random bytes make a secret key

bool HostIsProgram(std::span<const uint8_t> data);  // for machines like this one; a library is one too
