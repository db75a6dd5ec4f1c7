// The windows that change how a character looks. Each shows the result on a doll first, and sends nothing until the
// player agrees.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure GmHairStyleProc;
FrameProcedure GmMercenaryRosterProc;
FrameProcedure GmDyeProc;  // creation parameter: a GmItemPair*, or nothing

// A dye's colour is a 4-bit digit. If the dye is a mix, the colour has up to four digits.
uint32_t GmDyeMix(std::span<const uint32_t> colors);
uint32_t GmDyeSignature(uint32_t mix);  // equal for mixes of the same digits, in any order
