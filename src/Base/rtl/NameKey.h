// Numbers that the content's tools make from names, for sound categories and sequences. Letters are the digits. There
// are only 23, so that a word holds seven of them: k, v and z have those of j, q and x.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kNameKeyBase = 23;

constexpr uint32_t NameKeyDigit(char lowerCaseLetter) {
    constexpr uint8_t kDigits[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  9,  10, 11,
                                   12, 13, 14, 15, 16, 17, 18, 19, 15, 20, 21, 22, 21};
    return kDigits[lowerCaseLetter - 'a'];
}
