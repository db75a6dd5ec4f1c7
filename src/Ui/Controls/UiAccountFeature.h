// Five kinds of features that an account can have bought, and that merchants offer to use up.
#pragma once

#include "Engine/Text/Text.h"

constexpr uint32_t kUiAccountFeatureKinds = 5;
TextId UiAccountFeatureGetName(uint32_t kind);
uint32_t UiAccountFeatureGetCount(uint32_t kind);
uint32_t UiAccountFeatureKindOf(uint32_t feature);  // kUiAccountFeatureKinds: none of these kinds
