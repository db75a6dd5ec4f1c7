// The features that accounts can have, and the countries and states for their owners' addresses.
#pragma once

#include "Engine/Text/Text.h"

constexpr uint32_t kConstFeatures = 131;
TextId ConstAccountGetFeatureText(uint32_t feature);  // kTextNone for most

// For address forms. Past the end, these return null.
constexpr uint32_t kConstCountries = 196, kConstStates = 61;
const char16_t* ConstCountryGetCode(uint32_t index);
CodedString ConstCountryGetName(uint32_t index);
const char16_t* ConstStateGetCode(uint32_t index);
CodedString ConstStateGetName(uint32_t index);
