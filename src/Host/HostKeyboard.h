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
// Desktops can exchange some keys, as Caps Lock for Ctrl or Escape. This is the one that does by its place what `key`
// does.
uint16_t HostKeyboardFunction(uint16_t key);
// What the layout in use prints on it, of an accent that waits for its letter the accent; 0: nothing. Nothing at all:
// there is no way to ask.
std::optional<char32_t> HostKeyboardCharacter(uint16_t key);
