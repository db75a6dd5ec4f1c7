// Five kinds of account features that players buy, and then use up at merchants.
#pragma once

#include "Engine/Text/Text.h"

constexpr uint32_t kUiAccountFeatureKinds = 5;
TextId UiAccountFeatureGetName(uint32_t kind);
uint32_t UiAccountFeatureGetCount(uint32_t kind);   // how many are left
uint32_t UiAccountFeatureKindOf(uint32_t feature);  // kUiAccountFeatureKinds: none of these kinds
