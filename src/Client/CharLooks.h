// Checks that a character's looks have a profession and a campaign that exist. In the looks that servers send, both can
// have any value.
#pragma once

#include "Client/CharData.h"
#include "Const/ConstLooks.h"

inline bool CharLooksArePossible(AppearanceWord word) {
    return CharDataUnpackField(kAppearanceProfession, word) < kConstProfessions &&
           CharDataUnpackField(kAppearanceCampaign, word) < kConstLooksSets;
}
