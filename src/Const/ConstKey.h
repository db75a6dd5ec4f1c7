// Keys and what they do. Codes 0 to 115 are the keyboard's own (OsKeyCode), 116 is none, and from 128 on there are the
// game's commands.
#pragma once

#include <array>

#include "Platform/OsInput.h"

using ConstKeyBindings = std::array<uint32_t, kKeyCount>;  // the command of each key
const ConstKeyBindings& ConstKeyGetTable();                // until the player changes them
