// The clipboard, for text.
#pragma once

#include "Base/rtl/Array.h"

// Gets at most `capacity` - 1 characters and a terminator, and returns their number, including the terminator. `out`
// must be empty.
uint32_t OsClipboardGetText(uint32_t capacity, Array<char16_t>& out);
bool OsClipboardSetText(const char16_t* text);
