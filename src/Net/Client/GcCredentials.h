// How a login proves the password without sending it.
#pragma once

#include "Net/Client/Gc.h"

using GcDigest = std::array<uint8_t, 20>;

// As secret as the password: anybody who has the digest can log in.
GcDigest GcPasswordDigest(const char16_t* account, const char16_t* password);
GcDigest GcLoginProof(uint32_t clientNonce, uint32_t serverNonce, const GcDigest& password);
