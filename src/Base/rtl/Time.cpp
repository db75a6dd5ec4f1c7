#include "Base/rtl/Time.h"

#include <atomic>
#include <chrono>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/PropBase.h"

namespace {

constexpr uint64_t kUnitsPerMs = 10'000;
constexpr uint64_t kUnitsPerSecond = 10'000'000;
constexpr uint64_t kUnitsPerMinute = 60 * kUnitsPerSecond;
constexpr uint64_t kSeconds1601To1970 = 11'644'473'600;
constexpr uint64_t kSeconds1601To2001 = 12'622'780'800;
constexpr uint32_t kSeconds1970To2001 = 978'307'200;

uint32_t SystemMs() {
    using namespace std::chrono;
    return uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

// A context's own clock; unset while its file time is 0.
struct Override {
    uint64_t fileTime = 0;
    uint32_t ms = 0;
};

std::atomic<bool> s_useOverrides = false;

Override* CurrentOverride() { return reinterpret_cast<Override*>(PropGet(kPropTime)); }
// Null: the thread uses the real clocks.
Override* ActiveOverride() { return s_useOverrides ? CurrentOverride() : nullptr; }

}  // namespace

UserWord TimeCreateState() { return reinterpret_cast<UserWord>(new Override); }
void TimeDestroyState(UserWord state) { delete reinterpret_cast<Override*>(state); }

uint32_t TimeOffsetNearWrap(uint32_t systemMs) {
    // The first time is just below 2^31, where signed numbers wrap around, or just below 2^32. One bit of the system's
    // clock chooses between the two.
    const bool isBelowSignedWrap = systemMs & 0x80;
    uint32_t first = (isBelowSignedWrap ? 0x7FFF0000 : 0xFFFF0000) | (systemMs & 0xFFFF);
    return (first - systemMs) | 1;  // never 0, so the two clocks always differ
}

uint32_t ExeTimeMs() {
    static const uint32_t s_offset = TimeOffsetNearWrap(SystemMs());
    return SystemMs() + s_offset;
}

uint64_t ExeTimeFileTime() {
    using namespace std::chrono;
    using Units = duration<uint64_t, std::ratio<1, kUnitsPerSecond>>;
    return duration_cast<Units>(system_clock::now().time_since_epoch()).count() + kSeconds1601To1970 * kUnitsPerSecond;
}

uint32_t TimeGetMs() {
    Override* clock = ActiveOverride();
    if (!clock) return ExeTimeMs();
    EdCheck(clock->fileTime);
    return clock->ms;
}

uint32_t TimeGetRealMs() { return ExeTimeMs(); }

uint64_t TimeGetFileTime() {
    Override* clock = ActiveOverride();
    if (!clock) return ExeTimeFileTime();
    EdCheck(clock->fileTime);
    return clock->fileTime;
}

uint32_t TimeGetMinutes() { return uint32_t(TimeGetFileTime() / kUnitsPerMinute - kSeconds1601To2001 / 60); }
uint32_t TimeGetSeconds() { return TimeFileTimeToSeconds(TimeGetFileTime()); }
uint32_t TimeGetUnixSeconds() { return TimeGetSeconds() + kSeconds1970To2001; }

uint32_t TimeFileTimeToSeconds(uint64_t fileTime) {
    return uint32_t((fileTime - kSeconds1601To2001 * kUnitsPerSecond) / kUnitsPerSecond);
}
uint64_t TimeSecondsToFileTime(uint32_t seconds) { return (seconds + kSeconds1601To2001) * kUnitsPerSecond; }

void TimeOverrideSet(uint32_t ms, uint64_t fileTime) {
    Override* clock = CurrentOverride();
    EdCheck(clock && fileTime && !clock->fileTime);
    *clock = {fileTime, ms};
}

uint32_t TimeOverrideAdvance(uint32_t ms) {
    Override* clock = CurrentOverride();
    EdCheck(clock && clock->fileTime);
    clock->fileTime += ms * kUnitsPerMs;
    return clock->ms += ms;
}

void TimeSetModeOverride() { s_useOverrides = true; }
void TimeSetModeReal() { s_useOverrides = false; }

TimeDuration TimeDurationUnit(uint32_t seconds) {
    // A year has 365.2422 days here, and a month is a twelfth of it.
    static constexpr struct {
        TimeUnit unit;
        uint32_t seconds;
    } kUnits[] = {
        {TimeUnit::kYears, 31'556'926}, {TimeUnit::kMonths, 2'629'744}, {TimeUnit::kWeeks, 604'800},
        {TimeUnit::kDays, 86'400},      {TimeUnit::kHours, 3'600},      {TimeUnit::kMinutes, 60},
    };
    for (const auto& [unit, length] : kUnits)
        if (seconds >= length) return {unit, seconds / length};
    return {TimeUnit::kSeconds, seconds};
}
