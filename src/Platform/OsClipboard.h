// Text that is copied from one program to another.
#pragma once

#include "Base/rtl/Array.h"

// At most capacity - 1 characters and a terminator; the result counts both. `out` must be empty.
uint32_t OsClipboardGetText(uint32_t capacity, Array<char16_t>& out);
bool OsClipboardSetText(const char16_t* text);
