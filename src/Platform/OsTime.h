// Converts file times to dates with a year, a month and a day, and back.
#pragma once

#include "Base/rtl/Types.h"

struct OsTimeFields {
    int32_t year, month, dayOfWeek, day, hour, minute, second;  // Sunday is day 0 of the week
};
// Ignores `dayOfWeek`; returns 0 if the date doesn't exist.
uint64_t OsTimeFieldsToFileTime(const OsTimeFields& fields);
OsTimeFields OsTimeFileTimeToFields(uint64_t fileTime);
OsTimeFields OsTimeFileTimeToLocalFields(uint64_t fileTime);

// Converts a date from a server's message. It has the days since 1900 in its low half, and the minutes of the day in
// its high half.
uint64_t OsTimePackedToFileTime(uint32_t packed);
