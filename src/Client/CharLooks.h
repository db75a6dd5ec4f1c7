// Checks that the profession and the campaign in a character's looks exist. Servers may send looks with any number in
// these two fields.
#pragma once

#include "Client/CharData.h"
#include "Const/ConstLooks.h"

inline bool CharLooksArePossible(AppearanceWord word) {
    return CharDataUnpackField(kAppearanceProfession, word) < kConstProfessions &&
           CharDataUnpackField(kAppearanceCampaign, word) < kConstLooksSets;
}
