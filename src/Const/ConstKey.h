// Keys and what they do. Codes 0 to 115 are the keyboard's own (OsKeyCode), 116 is none, and from 128 on there are the
// game's commands.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

constexpr uint32_t kConstKeyCount = 117;
constexpr uint32_t kConstKeyNone = 116;

std::span<const uint32_t, kConstKeyCount> ConstKeyGetTable();  // the command of each key, until the player changes it
