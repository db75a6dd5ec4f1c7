// The string files of each language.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kConstTextFiles = 99;            // of a language; their numbers follow one another
uint32_t ConstTextGetFirstFile(uint32_t language);  // 0: there is no such language
