// Random numbers. Each thread has a generator of its own. Code that needs a sequence that it can repeat has its own
// RandomPm. Neither kind of generator is fit for secrets.
#pragma once

#include "Base/rtl/Types.h"

void RandomSeedThread(uint32_t a, uint32_t b);  // a seed of 0 stands for the default seed
uint32_t RandomGetU32();
int32_t RandomRangeInt(int32_t min, int32_t max);  // returns a number below `max`
float RandomGetFloat();                            // returns a number from 0 to below 1
float RandomRange(float min, float max);

uint32_t RandomGetU15();  // returns 0 to 32767; the sequence is the same on each thread and in each run

struct RandomPm {
    uint32_t seed = 0;
    uint32_t state = 0;
};
void RandomSeed(RandomPm& generator, uint32_t seed);
void RandomReset(RandomPm& generator);
uint32_t RandomNext(RandomPm& generator);    // returns 1 to 2^31 - 1
float RandomNextFloat(RandomPm& generator);  // returns a number above 0 and below 1
// Returns `first` to `last`, both included.
uint32_t RandomNextRange(RandomPm& generator, uint32_t first, uint32_t last);
