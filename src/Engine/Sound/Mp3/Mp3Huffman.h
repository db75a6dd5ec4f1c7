// The codes of a granule's quantised lines: pairs in three regions, then quadruples of small values, then zeros.
#pragma once

#include "Engine/Sound/Mp3/Mp3Frame.h"

void Mp3HuffmanInit();

// Reads up to the bit `end`. Returns how many lines it has set; 0 if the granule is invalid.
uint32_t Mp3HuffmanRead(Mp3Bits bits, uint32_t end, const Mp3Granule& granule, const uint32_t (&regionEnds)[3],
                        int16_t (&lines)[kMp3Lines]);
