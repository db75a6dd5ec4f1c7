// The names of the game's servers, made of a service and a number: "File3.quellmark.example".
#pragma once

#include "Base/rtl/Types.h"

enum DnsNameFlags : uint32_t { kDnsNameAbsolute = 1 };  // ends in a dot

// Builds a server's name. A `subNumber` other than 1 follows the number: "File3.2.quellmark.example".
// `domain` is always 0, as there is only one.
void DnsNameBuild(uint32_t domain, const char16_t* service, uint32_t number, uint32_t subNumber, char16_t* out,
                  size_t size, uint32_t flags);
