// Numbers that both sides of a connection, and the tools that write content, must have in common.
// They are digits of pi.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kBigNumRandomStart = 0xEC4E6C89;
constexpr uint32_t kCptDeriveConstants[4] = {0x452821E6, 0x38D01377, 0xBE5466CF, 0x34E90C6C};
