// The keyboard itself, for when no window hears of it: before there is one, or while its thread hangs. And what input
// methods want to know of a key.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

std::optional<bool> HostAskKeyboard(uint16_t key);  // whether it is down; nothing: there is no way to ask for this one

struct HostSymbol {
    uint32_t symbol;  // what it types, as displays number it
    uint32_t code;    // the system's number of the key
    uint32_t modifiers;
};
std::optional<HostSymbol> HostKeyboardSymbol(uint16_t key, uint32_t modifiers);  // HostModifiers
std::string HostKeyboardText(uint16_t key, uint32_t modifiers);  // that the key types by itself, without dead keys
