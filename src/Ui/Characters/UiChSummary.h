// What a character was when it was last played: bytes that the login server keeps for it.
#pragma once

#include <optional>

#include "Net/Client/GcCharacter.h"

struct UiChSummary {
    uint32_t appearance;
    uint32_t chapter;  // 0: none
    uint32_t level;
    uint32_t secondProfession;  // 0: none
    bool isForArena;            // made to fight other players alone

    bool IsFemale() const { return !(appearance & 1); }
    uint32_t Profession() const { return appearance >> 20 & 15; }
};
std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character);  // none: it was never played
