#include <gtest/gtest.h>

#include <cstdlib>
#include <tuple>

#include "Platform/OsTime.h"

namespace {

auto Tuple(const OsTimeFields& f) {
    return std::tuple(f.year, f.month, f.dayOfWeek, f.day, f.hour, f.minute, f.second);
}

TEST(OsTime, TurnsDatesIntoFileTimesAndBack) {
    constexpr uint64_t kSecond = 10'000'000;
    const struct {
        OsTimeFields fields;
        uint64_t fileTime;
    } cases[] = {
        {{1601, 1, 1, 1, 0, 0, 1}, kSecond},
        {{1970, 1, 4, 1, 0, 0, 0}, 11'644'473'600 * kSecond},
        {{2024, 2, 4, 29, 23, 59, 59}, 13'353'724'799 * kSecond},
    };
    for (const auto& [fields, fileTime] : cases) {
        EXPECT_EQ(OsTimeFieldsToFileTime(fields), fileTime) << fields.year;
        EXPECT_EQ(Tuple(OsTimeFileTimeToFields(fileTime + 9'999'999)), Tuple(fields)) << fields.year;
    }
    const OsTimeFields impossible[] = {{2023, 2, 0, 29},    {2023, 13, 0, 1},       {2023, 1, 0, 0},
                                       {2023, 1, 0, 1, 24}, {2023, 1, 0, 1, 0, -1}, {1600, 1, 0, 1}};
    for (const OsTimeFields& fields : impossible) EXPECT_EQ(OsTimeFieldsToFileTime(fields), 0u);
    EXPECT_EQ(OsTimePackedToFileTime(90u << 16 | 2), ((109'207 + 2) * 1440ull + 90) * 60 * kSecond);
}

TEST(OsTime, KnowsTheUsersTimeZone) {
    setenv("TZ", "XXX-5:30", 1);
    tzset();
    EXPECT_EQ(Tuple(OsTimeFileTimeToLocalFields(OsTimeFieldsToFileTime({2023, 12, 0, 31, 20, 0, 0}))),
              Tuple({2024, 1, 1, 1, 1, 30, 0}));
}

}  // namespace
