// The credits: who made each campaign.
#pragma once

#include <array>

#include "Engine/Text/Text.h"

struct ConstCredit {
    uint32_t campaign = 0;
    std::array<TextId, 4> texts = {kTextNone, kTextNone, kTextNone, kTextNone};
};
// Returns the campaign's next credit. Null: there are no more. `cursor` begins at 0.
const ConstCredit* ConstCreditNext(uint32_t campaign, uint32_t& cursor);
