#include "Const/ConstTime.h"

#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Platform/OsTime.h"

namespace {

enum : TextId {
    kTextSunday = 1592,
    kTextSun = 1599,
    kTextJanuary = 1606,
    kTextJan = 1618,
    kTextLongNumericDate = 1630,
    kTextDate = 1631,
    kTextBeforeNoon = 1632,
    kTextAfterNoon = 1633,
    kTextClock = 1634,
    kTextCountOfUnit = 1635,
    kTextSeconds = 1636,  // the other units follow
    kTextHourClock = 31895,
    kTextMinuteClock = 31896,
    kTextHoursMinutes = 59835,
    kTextShortNumericDate = 61774,
};

struct TwoDigits {
    explicit TwoDigits(uint32_t number) { StrPrintfW(text, std::size(text), u"%02u", number); }
    char16_t text[12];
};

CodedString UnitName(TimeUnit unit) { return TextEncodeId(kTextSeconds + uint32_t(unit)); }

uint32_t GetEventOfWeek(std::span<const uint32_t> rotation, uint32_t minutes) {
    constexpr uint32_t kMinutesOfWeek = 7 * 24 * 60;
    constexpr uint32_t kFirstMinute = 222660;  // Monday, 4 June 2001, 15:00 UTC
    const uint32_t week = (minutes - kFirstMinute) / kMinutesOfWeek;
    return rotation[week % rotation.size()];
}

}  // namespace

TextId ConstTimeGetWeekday(uint32_t day, bool isLong) {
    EdCheck(day < 7);
    return (isLong ? kTextSunday : kTextSun) + day;
}
TextId ConstTimeGetMonth(uint32_t month, bool isLong) {
    EdCheck(month >= 1 && month <= 12);
    return (isLong ? kTextJanuary : kTextJan) + month - 1;
}

CodedString ConstTimeFormatDate(uint64_t fileTime) {
    const OsTimeFields time = OsTimeFileTimeToLocalFields(fileTime);
    return TextEncodeFormat(kTextDate, {{kCoded1, TextEncodeId(ConstTimeGetWeekday(uint32_t(time.dayOfWeek), true))},
                                        {kNum2, time.day},
                                        {kCoded3, TextEncodeId(ConstTimeGetMonth(uint32_t(time.month), true))},
                                        {kNum4, time.year}});
}

CodedString ConstTimeFormatShortDate(bool isLong, uint64_t fileTime) {
    const OsTimeFields time = OsTimeFileTimeToLocalFields(fileTime);
    return TextEncodeFormat(isLong ? kTextLongNumericDate : kTextShortNumericDate,
                            {{kNum2, time.day}, {kNum3, time.month}, {kNum4, time.year}});
}

CodedString ConstTimeFormatClock(uint64_t fileTime) {
    const OsTimeFields time = OsTimeFileTimeToLocalFields(fileTime);
    const int32_t hourOnDial = (time.hour + 11) % 12 + 1;  // 12, then 1 to 11
    // The hour is there twice, because some languages count 12 hours, and others 24.
    return TextEncodeFormat(kTextClock, {{kNum1, hourOnDial},
                                         {kStr1, TwoDigits(uint32_t(time.minute)).text},
                                         {kNum3, time.hour},
                                         {kCoded2, TextEncodeId(time.hour < 12 ? kTextBeforeNoon : kTextAfterNoon)}});
}

CodedString ConstTimeFormatDuration(uint32_t seconds) {
    const TwoDigits hour(seconds / 3600), minute(seconds / 60 % 60), second(seconds % 60);
    if (seconds < 3600) return TextEncodeFormat(kTextMinuteClock, {{kStr2, minute.text}, {kStr3, second.text}});
    return TextEncodeFormat(kTextHourClock, {{kStr1, hour.text}, {kStr2, minute.text}, {kStr3, second.text}});
}

CodedString ConstTimeFormatHoursMinutes(uint32_t seconds) {
    return TextEncodeFormat(kTextHoursMinutes, {{kNum1, seconds / 3600},
                                                {kCoded1, UnitName(TimeUnit::kHours)},
                                                {kNum2, seconds / 60 % 60},
                                                {kCoded2, UnitName(TimeUnit::kMinutes)}});
}

CodedString ConstTimeGetPart(uint32_t seconds) {
    const TimeDuration duration = TimeDurationUnit(seconds);
    return TextEncodeFormat(kTextCountOfUnit, {{kNum1, duration.count}, {kCoded1, UnitName(duration.unit)}});
}

uint32_t ConstWeekRotationA(uint32_t minutes) {
    constexpr uint32_t kRotation[] = {12, 130, 25, 24, 131, 129, 23, 132, 128};
    return GetEventOfWeek(kRotation, minutes);
}
uint32_t ConstWeekRotationB(uint32_t minutes) {
    constexpr uint32_t kRotation[] = {28, 9, 14, 92, 6, 30};
    return GetEventOfWeek(kRotation, minutes);
}
