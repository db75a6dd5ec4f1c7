#include "Client/CharPool.h"

#include <algorithm>

#include "Base/rtl/EdAssert.h"

float RegenPoolValueAt(const RegenPool& pool, uint32_t time) {
    RegenPool copy = pool;
    return RegenPoolAdvance(copy, time);
}

float RegenPoolAdvance(RegenPool& pool, uint32_t time) {
    return RegenPoolSetFrom(pool, time, pool.value, float(time - pool.time) * 0.001f * pool.rate);
}

float RegenPoolSetFrom(RegenPool& pool, uint32_t time, float base, float delta, bool clampLow) {
    pool.time = time;
    pool.value = base + delta;
    const float lowest = std::min(0.0f, base);  // a value that is already below 0 falls no further
    if (pool.value > pool.maximum)
        pool.value = pool.maximum;
    else if (clampLow)
        pool.value = std::max(pool.value, lowest);
    return pool.value;
}

void RegenPoolSetFraction(RegenPool& pool, uint32_t time, float fraction) {
    EdCheck(fraction <= 1);
    pool.value = fraction * pool.maximum;
    pool.time = time;
}

void RegenPoolSetValue(RegenPool& pool, uint32_t time, float value) {
    pool.value = value < pool.maximum ? value : pool.maximum;
    pool.time = time;
}

bool RegenPoolSetMax(RegenPool& pool, uint32_t time, uint32_t maximum, bool keepDeficit) {
    EdCheck(maximum != 0);
    if (float(maximum) == pool.maximum) return false;
    RegenPoolAdvance(pool, time);
    float change = float(maximum) - pool.maximum;
    pool.maximum = float(maximum);
    const float room = pool.maximum - pool.value;
    // Rounding mustn't take the value above the new maximum.
    if (keepDeficit) pool.value += change > 0 ? std::min(change, room) : change;
    return true;
}

bool RegenPoolSetRate(RegenPool& pool, uint32_t time, float rate) {
    if (rate == pool.rate) return false;
    RegenPoolAdvance(pool, time);
    pool.rate = rate;
    return true;
}
