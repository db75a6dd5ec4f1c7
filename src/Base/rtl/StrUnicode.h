// Reads and writes single characters, for code that converts between narrow and wide text.
#pragma once

#include "Base/rtl/Types.h"

// Some characters, such as emoji, take two UTF-16 units: a surrogate pair.
constexpr bool StrStartsPair(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool StrEndsPair(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// Read a character and move `text` past it. A byte that isn't valid UTF-8 is read as Windows-1252, and half a surrogate
// pair as a character of its own.
char32_t StrReadCharacter(const char*& text);
char32_t StrReadCharacter(const char16_t*& text);

// Write a character, which takes up to 4 bytes or 2 wide units, and return how many it took.
size_t StrWriteCharacter(char32_t c, char* out);
size_t StrWriteCharacter(char32_t c, char16_t* out);
