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
    kTextNumericDate = 1630,
    kTextDate = 1631,
    kTextBeforeNoon = 1632,
    kTextAfterNoon = 1633,
    kTextClock = 1634,
    kTextCountOfUnit = 1635,
    kTextSeconds = 1636,  // the other units follow
    kTextHourClock = 31895,
    kTextMinuteClock = 31896,
    kTextHoursMinutes = 59835,
    kTextShortDate = 61774,
};

struct TwoDigits {
    explicit TwoDigits(uint32_t number) { StrPrintfW(text, std::size(text), u"%02u", number); }
    char16_t text[12];
};

CodedString UnitName(TimeUnit unit) { return TextEncodeId(kTextSeconds + uint32_t(unit)); }

uint32_t Pick(std::span<const uint32_t> rotation, uint32_t minutes) {
    constexpr uint32_t kFirstMinute = 222660, kMinutesOfWeek = 7 * 24 * 60;
    return rotation[(minutes - kFirstMinute) / kMinutesOfWeek % rotation.size()];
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
    return TextEncodeFormat(kTextDate, {{10, TextEncodeId(ConstTimeGetWeekday(uint32_t(time.dayOfWeek), true))},
                                        {2, time.day},
                                        {12, TextEncodeId(ConstTimeGetMonth(uint32_t(time.month), true))},
                                        {4, time.year}});
}

CodedString ConstTimeFormatShortDate(bool isLong, uint64_t fileTime) {
    const OsTimeFields time = OsTimeFileTimeToLocalFields(fileTime);
    return TextEncodeFormat(isLong ? kTextNumericDate : kTextShortDate,
                            {{2, time.day}, {3, time.month}, {4, time.year}});
}

CodedString ConstTimeFormatClock(uint64_t fileTime) {
    const OsTimeFields time = OsTimeFileTimeToLocalFields(fileTime);
    return TextEncodeFormat(kTextClock, {{1, (time.hour + 11) % 12 + 1},
                                         {7, TwoDigits(uint32_t(time.minute)).text},
                                         {3, time.hour},
                                         {11, TextEncodeId(time.hour < 12 ? kTextBeforeNoon : kTextAfterNoon)}});
}

CodedString ConstTimeFormatDuration(uint32_t seconds) {
    const TwoDigits hour(seconds / 3600), minute(seconds / 60 % 60), second(seconds % 60);
    if (seconds < 3600) return TextEncodeFormat(kTextMinuteClock, {{8, minute.text}, {9, second.text}});
    return TextEncodeFormat(kTextHourClock, {{7, hour.text}, {8, minute.text}, {9, second.text}});
}

CodedString ConstTimeFormatHoursMinutes(uint32_t seconds) {
    return TextEncodeFormat(kTextHoursMinutes, {{1, seconds / 3600},
                                                {10, UnitName(TimeUnit::kHours)},
                                                {2, seconds / 60 % 60},
                                                {11, UnitName(TimeUnit::kMinutes)}});
}

CodedString ConstTimeGetPart(uint32_t seconds) {
    const TimeDuration duration = TimeDurationUnit(seconds);
    return TextEncodeFormat(kTextCountOfUnit, {{1, duration.count}, {10, UnitName(duration.unit)}});
}

uint32_t ConstWeekRotationA(uint32_t minutes) {
    constexpr uint32_t kRotation[] = {12, 130, 25, 24, 131, 129, 23, 132, 128};
    return Pick(kRotation, minutes);
}
uint32_t ConstWeekRotationB(uint32_t minutes) {
    constexpr uint32_t kRotation[] = {28, 9, 14, 92, 6, 30};
    return Pick(kRotation, minutes);
}
