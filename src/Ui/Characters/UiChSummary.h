// What a character was when it was last played.
#pragma once

#include "Client/CharData.h"
#include "Client/Mission/MsCliSummary.h"
#include "Net/Client/GcCharacter.h"

struct UiChSummary : MsSummary {
    bool IsFemale() const { return CharDataUnpackField(kAppearanceBodyType, appearance); }
    uint32_t Profession() const { return CharDataUnpackField(kAppearanceProfession, appearance); }
    bool IsInHall() const { return guild != GcId{}; }

    // True if the character was never played, and at most its looks are known. Also true for summaries of an old
    // version.
    bool isIncomplete = false;
};
std::optional<UiChSummary> UiChSummaryRead(std::span<const uint8_t> bytes);  // nullopt: damaged
std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character);

// Updates `summary` from `now`, and returns whether it has changed. Without `takesPlace`, and on maps that aren't
// remembered, it keeps the old place.
bool UiChSummaryUpdate(UiChSummary& summary, const MsSummary& now, bool takesPlace);
