// The windows that change how somebody looks. Each tries it on a doll first, and sends nothing until the player agrees.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure GmHairStyleProc;
FrameProcedure GmMercenaryRosterProc;
FrameProcedure GmDyeProc;  // create parameter: a GmItemPair*, or nothing

// A dye's colour is one digit of 4 bits, or several if it is already mixed; so is the mix of up to four of them.
uint32_t GmDyeMix(std::span<const uint32_t> colors);
uint32_t GmDyeSignature(uint32_t mix);  // the same for the same digits in any order
