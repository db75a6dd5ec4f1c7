// The names of the game's server machines, made of a service and a number: "File3.example.com".
#pragma once

#include "Base/rtl/Types.h"

enum DnsNameFlags : uint32_t { kDnsNameAbsolute = 1 };  // ends in a dot

// A sub-number of 1 is left out; others have up to two digits.
void DnsNameBuild(uint32_t domain, const char16_t* prefix, uint32_t number, uint32_t subNumber, char16_t* out,
                  size_t size, uint32_t flags);
