// The string files of each language.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

constexpr uint32_t kConstTextFiles = 99;            // how many files each language has; their numbers are consecutive
uint32_t ConstTextGetFirstFile(uint32_t language);  // 0: there is no such language

std::span<const uint32_t> ConstTextGetKeyedBits();  // a bit for each text: whether it needs a key to be shown
