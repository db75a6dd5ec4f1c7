// What a character looked like when it was last played: bytes that the login server keeps for it.
#pragma once

#include <optional>
#include <span>

#include "Base/rtl/Types.h"

struct UiChSummary {
    uint32_t appearance;
    uint32_t level;
    bool isForArena;  // made to fight other players alone

    bool IsFemale() const { return !(appearance & 1); }
};
std::optional<UiChSummary> UiChSummaryRead(std::span<const uint8_t> bytes);  // none: it was never played
