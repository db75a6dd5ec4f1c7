// Dates as people read them, from and to file times.
#pragma once

#include "Base/rtl/Types.h"

struct OsTimeFields {
    int32_t year, month, dayOfWeek, day, hour, minute, second;  // Sunday is day 0 of the week
};
uint64_t OsTimeFieldsToFileTime(const OsTimeFields& fields);  // whatever the day of the week; 0: no such time
OsTimeFields OsTimeFileTimeToFields(uint64_t fileTime);
OsTimeFields OsTimeFileTimeToLocalFields(uint64_t fileTime);

// The date word of server messages: days since 1900 in the low half, minutes of the day in the high half.
uint64_t OsTimePackedToFileTime(uint32_t packed);
