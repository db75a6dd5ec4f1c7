// Random numbers. Each thread has a generator of its own. Code that needs a sequence that it can repeat has its own
// RandomPm, a variant of Park and Miller's generator. Neither is fit for secrets.
#pragma once

#include "Base/rtl/Types.h"

void RandomSeedThread(uint32_t a, uint32_t b);  // the two halves of the seed; 0: the default half
uint32_t RandomGetU32();
int32_t RandomRangeInt(int32_t min, int32_t max);  // `max` excluded
float RandomGetFloat();                            // 0 to below 1
float RandomRange(float min, float max);           // rounding can give `max` itself

uint32_t RandomGetU15();  // 0 to 32767; the same sequence on each thread and in each run

struct RandomPm {
    uint32_t seed = 0;
    uint32_t state = 0;
};
void RandomSeed(RandomPm& generator, uint32_t seed);
void RandomReset(RandomPm& generator);                                         // starts the same sequence again
uint32_t RandomNext(RandomPm& generator);                                      // 1 to 2^31 - 1
float RandomNextFloat(RandomPm& generator);                                    // above 0, below 1
uint32_t RandomNextRange(RandomPm& generator, uint32_t first, uint32_t last);  // `first` to `last`, both included
