// What a character was when it was last played.
#pragma once

#include "Client/CharData.h"
#include "Client/Mission/MsCliSummary.h"
#include "Net/Client/GcCharacter.h"

struct UiChSummary : MsSummary {
    bool IsFemale() const { return CharDataUnpackField(kAppearanceBodyType, appearance); }
    uint32_t Profession() const { return CharDataUnpackField(kAppearanceProfession, appearance); }
    bool IsInHall() const { return guild != GcId{}; }

    bool isIncomplete = false;  // of a character that was never played: it has its looks at most
};
std::optional<UiChSummary> UiChSummaryRead(std::span<const uint8_t> bytes);  // none: they make no sense
std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character);

// False: nothing has changed. Some maps aren't remembered, even if the caller wants it.
bool UiChSummaryUpdate(UiChSummary& summary, const MsSummary& now, bool takesPlace);
