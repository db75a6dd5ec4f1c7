// Which looks there can be: of a profession and a campaign that exist. Servers send words that may hold any.
#pragma once

#include "Client/CharData.h"
#include "Const/ConstLooks.h"

inline bool CharLooksArePossible(AppearanceWord word) {
    return CharDataUnpackField(kAppearanceProfession, word) < kConstProfessions &&
           CharDataUnpackField(kAppearanceCampaign, word) < kConstLooksSets;
}
