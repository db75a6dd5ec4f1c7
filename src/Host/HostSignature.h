// Ed25519 signatures: what was signed with a key's secret half passes under its public half, and nothing else does.
#pragma once

#include <cstdint>
#include <span>

bool HostSignatureIsValid(std::span<const uint8_t> data, std::span<const uint8_t, 64> signature,
                          std::span<const uint8_t, 32> publicKey);
