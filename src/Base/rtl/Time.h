// Times in milliseconds have 32 bits and wrap around soon after the start, so compare them by their signed difference,
// never by value. Dates are file times: units of 100 nanoseconds since 1601, in UTC. Minutes and seconds are counted
// from 2001.
#pragma once

#include "Base/rtl/Types.h"

// The real clocks. ExeTimeMs starts just before it wraps around, so that code that compares times by value fails within
// a minute or so.
uint32_t ExeTimeMs();
uint32_t TimeOffsetNearWrap(uint32_t systemMs);  // the offset of ExeTimeMs from the system's clock
uint64_t ExeTimeFileTime();

// The calling thread's clocks, for the game's code. An event context has clocks of its own, so that a recording replays
// at its own pace.
uint32_t TimeGetMs();
uint32_t TimeGetRealMs();  // always ExeTimeMs, even where a recording replays
uint64_t TimeGetFileTime();
uint32_t TimeGetMinutes();      // since 2001
uint32_t TimeGetSeconds();      // since 2001
uint32_t TimeGetUnixSeconds();  // since 1970

uint32_t TimeFileTimeToSeconds(uint64_t fileTime);
uint64_t TimeSecondsToFileTime(uint32_t seconds);

// For the event system, which sets the clocks of its contexts. Threads only use these clocks from
// TimeSetModeOverride to TimeSetModeReal.
void TimeOverrideSet(uint32_t ms, uint64_t fileTime);
uint32_t TimeOverrideAdvance(uint32_t ms);
void TimeSetModeOverride();
void TimeSetModeReal();

// A duration in the largest unit that fits, such as 3 hours.
enum class TimeUnit : uint32_t { kSeconds, kMinutes, kHours, kDays, kWeeks, kMonths, kYears };
struct TimeDuration {
    TimeUnit unit;
    uint32_t count;
};
TimeDuration TimeDurationUnit(uint32_t seconds);
