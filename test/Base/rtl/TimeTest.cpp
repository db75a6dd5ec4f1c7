#include <gtest/gtest.h>

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"

namespace {

TEST(Time, FirstReadingIsJustBeforeAWrap) {
    for (auto [system, expected] : {std::pair(0x0001F2C5u, 0x7FFFF2C6u), std::pair(0x0001F245u, 0xFFFFF246u)})
        EXPECT_EQ(system + TimeOffsetNearWrap(system), expected);
}

TEST(Time, AContextsClockReplacesTheRealOnes) {
    constexpr uint64_t kStart2001 = 126'227'808'000'000'000;
    PropContext* context = PropContextCreate(0);
    PropContextSetCurrent(context);
    TimeOverrideSet(500, kStart2001);
    EXPECT_GT(TimeGetFileTime(), kStart2001 + 1'000'000'000);
    TimeSetModeOverride();
    EXPECT_EQ(TimeOverrideAdvance(60'000), 60'500u);
    EXPECT_EQ(TimeGetMs(), 60'500u);
    EXPECT_EQ(TimeGetMinutes(), 1u);
    EXPECT_EQ(TimeGetSeconds(), 60u);
    EXPECT_EQ(TimeGetUnixSeconds(), 978'307'260u);
    EXPECT_EQ(TimeSecondsToFileTime(60), TimeGetFileTime());
    PropContextSetCurrent(nullptr);
    uint32_t real = ExeTimeMs();
    EXPECT_LT(TimeGetMs() - real, 1000u);  // without a context, TimeGetMs returns the real time
    TimeSetModeReal();
    PropContextDestroy(context);
}

TEST(Time, DurationIsCountedInItsLargestUnit) {
    struct {
        uint32_t seconds;
        TimeUnit unit;
        uint32_t count;
    } cases[] = {
        {59, TimeUnit::kSeconds, 59},      {60, TimeUnit::kMinutes, 1},         {3'600, TimeUnit::kHours, 1},
        {86'400, TimeUnit::kDays, 1},      {604'799, TimeUnit::kDays, 6},       {604'800, TimeUnit::kWeeks, 1},
        {2'629'744, TimeUnit::kMonths, 1}, {31'556'925, TimeUnit::kMonths, 11}, {31'556'926, TimeUnit::kYears, 1},
    };
    for (auto [seconds, unit, count] : cases) {
        TimeDuration duration = TimeDurationUnit(seconds);
        EXPECT_EQ(duration.unit, unit) << seconds;
        EXPECT_EQ(duration.count, count) << seconds;
    }
}

}  // namespace
