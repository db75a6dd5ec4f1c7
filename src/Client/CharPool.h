// A value that moves at a constant rate between the server's updates, as health and energy do.
// Times are milliseconds of whatever clock the owner uses.
#pragma once

#include "Base/rtl/Types.h"

struct RegenPool {
    float value = 1;  // at `time`
    float maximum = 1;
    float rate = 0;  // per second
    uint32_t time = 0;
};
inline void RegenPoolInit(RegenPool& pool) { pool = {}; }

// By itself a pool never passes its maximum, and doesn't drain below 0; one that is below 0 drains no further.
float RegenPoolValueAt(const RegenPool& pool, uint32_t time);
float RegenPoolAdvance(RegenPool& pool, uint32_t time);
float RegenPoolSetFrom(RegenPool& pool, uint32_t time, float base, float delta, bool clampLow);

void RegenPoolSetFraction(RegenPool& pool, uint32_t time, float fraction);  // above 1 is fatal
void RegenPoolSetValue(RegenPool& pool, uint32_t time, float value);

// These two tell whether anything changed. A maximum of 0 is fatal; with `keepDeficit` the value moves as far as it.
bool RegenPoolSetMax(RegenPool& pool, uint32_t time, uint32_t maximum, bool keepDeficit);
bool RegenPoolSetRate(RegenPool& pool, uint32_t time, float rate);
