// Asks the display about the keyboard. This works even without a window, or while the thread of the windows hangs.
// These functions also translate keys for input methods.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

std::optional<bool> HostAskKeyboard(uint16_t key);  // returns whether the key is down; null: unknown

struct HostSymbol {
    uint32_t symbol;     // the symbol that the key types, as an X keysym
    uint32_t code;       // Linux's number of the key
    uint32_t modifiers;  // the modifiers as bits of X
};
// `modifiers` is a set of HostModifiers.
std::optional<HostSymbol> HostKeyboardSymbol(uint16_t key, uint32_t modifiers);
// Returns the text that the key types by itself. This text is empty for dead keys.
std::string HostKeyboardText(uint16_t key, uint32_t modifiers);
// Users can swap some keys, such as Caps Lock with Ctrl or Escape. This returns the key that normally does what `key`
// does now.
uint16_t HostKeyboardFunction(uint16_t key);
// Returns the character that the key has in the current layout, or 0 if there is none. For a dead key, returns its
// accent. Returns null if the layout is unknown.
std::optional<char32_t> HostKeyboardCharacter(uint16_t key);
