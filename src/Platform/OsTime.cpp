#include "Platform/OsTime.h"

#include <chrono>

#include "Host/HostTime.h"

using namespace std::chrono;

namespace {

// A file time counts units of 100 ns from the start of this day.
constexpr sys_days kFirstDay = 1601y / January / 1;
using Units = duration<int64_t, std::ratio<1, 10'000'000>>;

uint64_t ToFileTime(sys_seconds time) { return uint64_t(Units(time - kFirstDay).count()); }
sys_seconds FromFileTime(uint64_t fileTime) { return kFirstDay + floor<seconds>(Units(fileTime)); }

OsTimeFields ToFields(sys_seconds time) {
    sys_days day = floor<days>(time);
    year_month_day date = day;
    hh_mm_ss clock(time - day);
    return {
        .year = int(date.year()),
        .month = int32_t(unsigned(date.month())),
        .dayOfWeek = int32_t(weekday(day).c_encoding()),
        .day = int32_t(unsigned(date.day())),
        .hour = int32_t(clock.hours().count()),
        .minute = int32_t(clock.minutes().count()),
        .second = int32_t(clock.seconds().count()),
    };
}

bool IsWithin(int32_t value, int32_t limit) { return value >= 0 && value < limit; }

}  // namespace

uint64_t OsTimeFieldsToFileTime(const OsTimeFields& fields) {
    year_month_day date(year(fields.year), month(unsigned(fields.month)), day(unsigned(fields.day)));
    bool isTime = IsWithin(fields.hour, 24) && IsWithin(fields.minute, 60) && IsWithin(fields.second, 60);
    if (!date.ok() || sys_days(date) < kFirstDay || !isTime) return 0;
    return ToFileTime(sys_days(date) + hours(fields.hour) + minutes(fields.minute) + seconds(fields.second));
}

OsTimeFields OsTimeFileTimeToFields(uint64_t fileTime) { return ToFields(FromFileTime(fileTime)); }

OsTimeFields OsTimeFileTimeToLocalFields(uint64_t fileTime) {
    sys_seconds time = FromFileTime(fileTime);
    return ToFields(time + seconds(HostLocalOffset(time.time_since_epoch().count())));
}

uint64_t OsTimePackedToFileTime(uint32_t packed) {
    return ToFileTime(sys_days(1900y / January / 1) + days(packed & 0xFFFF) + minutes(packed >> 16));
}
