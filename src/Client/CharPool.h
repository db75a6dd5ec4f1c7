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

// The value changes at the pool's rate, but doesn't rise above the maximum or fall below 0. A value that is already
// below 0 falls no further.
float RegenPoolValueAt(const RegenPool& pool, uint32_t time);
float RegenPoolAdvance(RegenPool& pool, uint32_t time);
// Sets the pool to `base` plus `delta`. With `clampLow`, `delta` can't take it below 0.
float RegenPoolSetFrom(RegenPool& pool, uint32_t time, float base, float delta, bool clampLow = true);

void RegenPoolSetFraction(RegenPool& pool, uint32_t time, float fraction);  // a fraction above 1 is fatal
void RegenPoolSetValue(RegenPool& pool, uint32_t time, float value);

// These two return whether anything changed. A maximum of 0 is fatal. With `keepDeficit`, the value rises or falls by
// as much as the maximum.
bool RegenPoolSetMax(RegenPool& pool, uint32_t time, uint32_t maximum, bool keepDeficit);
bool RegenPoolSetRate(RegenPool& pool, uint32_t time, float rate);
