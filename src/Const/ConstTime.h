// Dates and durations as texts, and which of the weekly events are on.
#pragma once

#include "Engine/Text/Text.h"

TextId ConstTimeGetWeekday(uint32_t day, bool isLong);  // Sunday is 0
TextId ConstTimeGetMonth(uint32_t month, bool isLong);  // January is 1

// These show `fileTime` in local time.
CodedString ConstTimeFormatDate(uint64_t fileTime);
CodedString ConstTimeFormatShortDate(bool isLong, uint64_t fileTime);  // in numbers; `isLong`: the longer of two forms
CodedString ConstTimeFormatClock(uint64_t fileTime);

CodedString ConstTimeFormatDuration(uint32_t seconds);  // like a clock: 01:05:09 or 05:09
CodedString ConstTimeFormatHoursMinutes(uint32_t seconds);
CodedString ConstTimeGetPart(uint32_t seconds);  // only the largest unit: 3 hours

// There are two series of weekly events, the same for all players. These return the numbers of this week's events.
uint32_t ConstWeekRotationA(uint32_t minutes);  // `minutes`: TimeGetMinutes
uint32_t ConstWeekRotationB(uint32_t minutes);
