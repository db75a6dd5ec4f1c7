// Which card each of the account's characters has. The account's preferences keep it: a number for each character, in
// the order of their names.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Net/Client/GcCharacter.h"

std::vector<GcCharacterInfo> UiChGetCharacters();  // that weren't deleted
uint32_t UiChGetSlotCount();                       // that the account may fill

enum class UiChSort : uint32_t { kSaved, kByName, kByKind };
using UiChCards = std::vector<std::optional<GcCharacterInfo>>;
// A saved order that makes no sense is repaired.
UiChCards UiChDeal(std::vector<GcCharacterInfo> characters, uint32_t slots, UiChSort sort);

// One has come, gone or got another name, whether `characters` know of it yet or not. The others keep their cards.
struct UiChChange {
    std::u16string_view before, after;  // its name; empty: it wasn't or isn't there
    uint32_t card = 0;                  // of a new one
};
void UiChOrderChange(const std::vector<GcCharacterInfo>& characters, uint32_t slots, const UiChChange& change);
