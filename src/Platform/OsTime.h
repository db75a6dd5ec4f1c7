// Converts between file times and dates with a year, a month and a day.
#pragma once

#include "Base/rtl/Types.h"

struct OsTimeFields {
    int32_t year, month, dayOfWeek, day, hour, minute, second;  // Sunday is day 0 of the week
};
uint64_t OsTimeFieldsToFileTime(const OsTimeFields& fields);  // ignores `dayOfWeek`; 0: there is no such time
OsTimeFields OsTimeFileTimeToFields(uint64_t fileTime);
OsTimeFields OsTimeFileTimeToLocalFields(uint64_t fileTime);

// The date word of server messages: days since 1900 in the low half, minutes of the day in the high half.
uint64_t OsTimePackedToFileTime(uint32_t packed);
