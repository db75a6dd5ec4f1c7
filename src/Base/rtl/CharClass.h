// Classifies UTF-16 characters, for the rules of names and text fields.
#pragma once

#include "Base/rtl/Types.h"

bool CharIsLetter(char16_t c);
constexpr bool CharIsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }
constexpr bool CharIsWhitespace(char16_t c) { return c == u' ' || (c >= u'\t' && c <= u'\r'); }
// CharToUpper and CharToLower change ASCII letters only.
char16_t CharToUpper(char16_t c);
char16_t CharToLower(char16_t c);

// Returns the index of the character's range among the 17 Unicode ranges that the game supports. -1: it is in none.
int UnicodeBlockIndex(char16_t c);

// Says which East Asian scripts use an ideograph. Other characters have no flags.
enum CjkFlags : uint8_t {
    kCjkKorean = 0x01,
    kCjkJapaneseCommon = 0x04,
    kCjkJapaneseRare = 0x08,
    kCjkTraditional = 0x10,
    kCjkSimplified = 0x40,
    kCjkNotSimplified = 0x80,  // always one of this and kCjkSimplified, so a mask of both accepts every ideograph
};
uint8_t CjkIdeographFlags(char16_t c);
