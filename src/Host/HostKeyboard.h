// Asks the display about the keyboard. This works even without a window, or while the windows' thread hangs. Also
// translates keys for input methods. `key` is a number as in HostInput.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

std::optional<bool> HostKeyboardAskIfDown(uint16_t key);  // whether the key is down; null: unknown

struct HostSymbol {
    uint32_t symbol;     // what the key types: an X keysym
    uint32_t code;       // the key's number in Linux
    uint32_t modifiers;  // X's modifier bits
};
// `modifiers` are HostModifiers. Returns null if the key types nothing, or if the layout is unknown.
std::optional<HostSymbol> HostKeyboardSymbol(uint16_t key, uint32_t modifiers);
std::string HostKeyboardText(uint16_t key, uint32_t modifiers);  // what the key types by itself; empty for dead keys
// Users can swap some keys, such as Caps Lock with Ctrl or Escape. Returns the key that normally does what `key` does
// now.
uint16_t HostKeyboardRemappedKey(uint16_t key);
// Returns the character that the key has in the current layout, or 0 if there is none. For a dead key, returns its
// accent. Returns null if the layout is unknown.
std::optional<char32_t> HostKeyboardFindLabel(uint16_t key);
