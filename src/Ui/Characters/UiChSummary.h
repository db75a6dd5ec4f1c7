// What a character was when it was last played.
#pragma once

#include "Client/CharData.h"
#include "Client/Mission/MsCliSummary.h"
#include "Net/Client/GcCharacter.h"

struct UiChSummary : MsSummary {
    bool IsFemale() const { return !CharDataUnpackField(kAppearanceBodyType, appearance); }
    uint32_t Profession() const { return CharDataUnpackField(kAppearanceProfession, appearance); }
};
std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character);  // none: it was never played
