// The five kinds of what an account can have bought, as merchants offer to use them up.
#pragma once

#include "Engine/Text/Text.h"

constexpr uint32_t kUiAccountFeatureKinds = 5;
TextId UiAccountFeatureGetName(uint32_t kind);
uint32_t UiAccountFeatureGetCount(uint32_t kind);
uint32_t UiAccountFeatureKindOf(uint32_t feature);  // kUiAccountFeatureKinds: it is of none
