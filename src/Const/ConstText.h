// The string files of each language.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

constexpr uint32_t kConstTextFiles = 99;            // of a language; their numbers follow one another
uint32_t ConstTextGetFirstFile(uint32_t language);  // 0: there is no such language

std::span<const uint32_t> ConstTextGetKeyedBits();  // a bit for each text: it takes a key to read it
