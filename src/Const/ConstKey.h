// Keys and what they do. Codes 0 to 115 are the keyboard's own (OsKeyCode), 116 is none, and from 128 on there are the
// game's commands.
#pragma once

#include <array>

#include "Engine/Text/Text.h"
#include "Platform/OsInput.h"

using ConstKeyBindings = std::array<uint32_t, kKeyCount>;  // the command of each key
const ConstKeyBindings& ConstKeyGetTable();                // until the player changes them

constexpr uint32_t kConstFirstCommand = 128, kConstKeyCodes = 262;
CodedString ConstKeyGetName(uint32_t code);          // of a key, as the user's layout has it, or of a command
CodedString ConstKeyGetShortName(uint32_t command);  // its other wording
