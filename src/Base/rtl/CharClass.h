// What kind of character a UTF-16 unit is, for the rules of names and text fields.
#pragma once

#include "Base/rtl/Types.h"

bool CharIsLetter(char16_t c);
constexpr bool CharIsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }
constexpr bool CharIsBlank(char16_t c) { return c == u' ' || (c >= u'\t' && c <= u'\r'); }
char16_t CharToUpper(char16_t c);  // these two change ASCII letters only
char16_t CharToLower(char16_t c);

// The scripts that the game writes, in 17 ranges by their code; -1 for what lies between them.
int UnicodeBlockIndex(char16_t c);

// Which scripts use an ideograph; 0 for every other character.
enum CjkFlags : uint8_t {
    kCjkKorean = 0x01 | 0x02,
    kCjkJapaneseCommon = 0x04,
    kCjkJapaneseRare = 0x08,
    kCjkTraditional = 0x10,
    kCjkSimplified = 0x40,
    kCjkNotSimplified = 0x80,
};
uint8_t CjkIdeographFlags(char16_t c);
