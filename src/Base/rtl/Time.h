// Time. Milliseconds count in 32 bits and wrap around soon after the start: compare them by their signed difference,
// never by value. Dates are file times: 100-nanosecond units since 1601, UTC. The program's own epoch is 2001.
#pragma once

#include "Base/rtl/Types.h"

// The real clocks. A run's first reading lies just below a wrap, so that a comparison by value shows within a minute.
uint32_t ExeTimeMs();
uint32_t TimeChooseOffset(uint32_t systemMs);
uint64_t ExeTimeFileTime();

// The calling thread's clocks: an event context drives its own, so that a recording replays at its own pace.
// Code of the game reads these.
uint32_t TimeGetMs();
uint32_t TimeGetRealMs();
uint64_t TimeGetFileTime();
uint32_t TimeGetMinutes();      // since 2001
uint32_t TimeGetSeconds();      // since 2001
uint32_t TimeGetUnixSeconds();  // since 1970

uint32_t TimeFileTimeToSeconds(uint64_t fileTime);
uint64_t TimeSecondsToFileTime(uint32_t seconds);

// For the event system, which drives the clock of its contexts.
void TimeOverrideSet(uint32_t ms, uint64_t fileTime);
uint32_t TimeOverrideAdvance(uint32_t ms);
void TimeSetModeOverride();
void TimeSetModeReal();

// A duration as its largest unit and a count of it.
enum class TimeUnit : uint32_t { kSeconds, kMinutes, kHours, kDays, kWeeks, kMonths, kYears };
struct TimeDuration {
    TimeUnit unit;
    uint32_t count;
};
TimeDuration TimeDurationUnit(uint32_t seconds);
