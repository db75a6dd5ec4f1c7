// Assigns the account's characters to cards. The account's preferences store this order: a card number for each
// character, sorted by the characters' names.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Net/Client/GcCharacter.h"

std::vector<GcCharacterInfo> UiChGetUndeletedCharacters();
uint32_t UiChGetSlotCount();  // how many characters the account may have

enum class UiChSort : uint32_t { kSaved, kByName, kByKind };
using UiChCards = std::vector<std::optional<GcCharacterInfo>>;
// Returns the character of each card. Repairs a damaged saved order.
UiChCards UiChDeal(std::vector<GcCharacterInfo> characters, uint32_t slots, UiChSort sort);

// A character was created, deleted or renamed.
struct UiChRosterChange {
    std::u16string_view before, after;  // the names; `before` is empty for a new character, `after` for a deleted one
    uint32_t cardIfNew = 0;
};
// Updates the saved order after a change. All other characters keep their cards. `characters` may be the list from
// before or after the change.
void UiChUpdateOrder(const std::vector<GcCharacterInfo>& characters, uint32_t slots, const UiChRosterChange& change);
