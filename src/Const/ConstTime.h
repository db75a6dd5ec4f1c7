// Dates and durations in words, and what is on each week.
#pragma once

#include "Engine/Text/Text.h"

TextId ConstTimeGetWeekday(uint32_t day, bool isLong);  // Sunday is 0
TextId ConstTimeGetMonth(uint32_t month, bool isLong);  // January is 1

// In local time.
CodedString ConstTimeFormatDate(uint64_t fileTime);
CodedString ConstTimeFormatShortDate(bool isLong, uint64_t fileTime);
CodedString ConstTimeFormatClock(uint64_t fileTime);

CodedString ConstTimeFormatDuration(uint32_t seconds);  // as a clock shows it
CodedString ConstTimeFormatHoursMinutes(uint32_t seconds);
CodedString ConstTimeGetPart(uint32_t seconds);  // in its largest unit alone

// The same for all players. The numbers stand for what the game's servers offer then.
uint32_t ConstWeekRotationA(uint32_t minutes);  // TimeGetMinutes
uint32_t ConstWeekRotationB(uint32_t minutes);
