// What a character looked like when it was last played, and where it was.
#pragma once

#include "Client/CharData.h"
#include "Client/Mission/MsCliSummary.h"
#include "Net/Client/GcCharacter.h"

struct UiChSummary : MsCharacterSummary {
    bool IsFemale() const { return CharDataUnpackField(kAppearanceBodyType, appearance); }
    uint32_t Profession() const { return CharDataUnpackField(kAppearanceProfession, appearance); }
    bool IsInHall() const { return guild != GcId{}; }

    // True if some fields are unknown, because the character was never played or the summary is in an old format.
    bool isIncomplete = false;
};
std::optional<UiChSummary> UiChSummaryRead(std::span<const uint8_t> bytes);  // nullopt: damaged
std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character);

// Updates `summary` from `now`, and returns whether it has changed. The summary keeps its old map if `updatesMap` is
// false, or if characters can't return to the new one.
bool UiChSummaryUpdate(UiChSummary& summary, const MsCharacterSummary& now, bool updatesMap);
