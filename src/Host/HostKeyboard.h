// The keyboard itself, for when no window hears of it: before there is one, or while its thread hangs.
#pragma once

#include <cstdint>
#include <optional>

std::optional<bool> HostAskKeyboard(uint16_t key);  // whether it is down; nothing: there is no way to ask for this one
