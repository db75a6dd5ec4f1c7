// Checks that the profession and the campaign in a character's looks exist: servers may send any numbers.
#pragma once

#include "Client/CharData.h"
#include "Const/ConstLooks.h"

inline bool CharLooksArePossible(AppearanceWord word) {
    return CharDataUnpackField(kAppearanceProfession, word) < kConstProfessions &&
           CharDataUnpackField(kAppearanceCampaign, word) < kConstLooksSets;
}
