// Keys of names. Models and sound scripts refer to animation sequences, sound categories and other things by a number
// that is made from the name. Files and messages contain these keys, so the rule can't change. A key is a number in
// base 23. Its digits are the letters among the name's first seven characters, the first one the lowest. With only 23
// digits, seven of them fit into 32 bits, so k, v and z share the digits of j, q and x.
#pragma once

#include <array>
#include <string_view>

#include "Base/rtl/Types.h"

constexpr uint32_t kNameKeyBase = 23;
constexpr size_t kNameKeyCharacters = 7;        // a key ignores the rest of the name
constexpr uint32_t kNameKeyStart = 0x30000000;  // added to every key

constexpr uint32_t NameKeyDigit(char lowerCaseLetter) {
    constexpr uint8_t kDigits[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  9,  10, 11,
                                   12, 13, 14, 15, 16, 17, 18, 19, 15, 20, 21, 22, 21};
    return kDigits[lowerCaseLetter - 'a'];
}

constexpr uint32_t NameKey(std::string_view name) {
    uint32_t key = 0;
    for (size_t i = name.size() < kNameKeyCharacters ? name.size() : kNameKeyCharacters; i-- > 0;)
        if (name[i] >= 'a' && name[i] <= 'z') key = key * kNameKeyBase + NameKeyDigit(name[i]);
    return key + kNameKeyStart;
}

template <size_t N>
constexpr std::array<uint32_t, N> NameKeys(const std::string_view (&names)[N]) {
    std::array<uint32_t, N> keys = {};
    for (size_t i = 0; i < N; ++i) keys[i] = NameKey(names[i]);
    return keys;
}

// Returns the key of a letter with a name behind it, from the key of the name: 'u' and the key of "run" give the key
// of "urun".
constexpr uint32_t NameKeyWithPrefix(char lowerCaseLetter, uint32_t key) {
    return (key - kNameKeyStart) * kNameKeyBase + NameKeyDigit(lowerCaseLetter) + kNameKeyStart;
}
