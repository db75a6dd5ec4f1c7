// Checks that the profession and the campaign in a character's looks exist: servers may send any numbers.
#pragma once

#include "Client/CharData.h"
#include "Const/ConstLooks.h"

inline bool ProfessionAndCampaignExist(AppearanceWord looks) {
    return CharDataUnpackField(kAppearanceProfession, looks) < kConstProfessions &&
           CharDataUnpackField(kAppearanceCampaign, looks) < kConstLooksSets;
}
