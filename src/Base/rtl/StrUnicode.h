// One character at a time, for the code that moves text between the widths.
#pragma once

#include "Base/rtl/Types.h"

// An emoji, say, is a pair of wide units, of which neither means anything alone.
constexpr bool StrStartsPair(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool StrEndsPair(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// Reads a character and moves on. A byte that isn't valid UTF-8 counts as Windows-1252, half a surrogate pair as
// itself.
char32_t StrReadCharacter(const char*& text);
char32_t StrReadCharacter(const char16_t*& text);

// The units of a character, at most 4 bytes or 2 wide units; the result counts them.
size_t StrWriteCharacter(char32_t c, char* out);
size_t StrWriteCharacter(char32_t c, char16_t* out);
