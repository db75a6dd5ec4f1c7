#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Base/rtl/Log.h"
#include "Base/rtl/LogStore.h"
#include "test/Base/rtl/TestClock.h"

namespace {

std::u16string Next(LogCursor* cursor) {
    int level;
    const char16_t* text = LogCursorNext(cursor, level);
    EXPECT_EQ(level == kLogNoMessage, text == nullptr);
    return text ? text : u"(end)";
}

int CountKept() {
    int count = 0;
    LogReadAll([](int, const char16_t*, void* context) { ++*static_cast<int*>(context); }, &count);
    return count;
}

TEST(Log, KeepsAMessageUntilEveryCursorHasPassedIt) {
    LogPrintf(kLogNotice, "before");
    LogCursor* first = LogCursorOpen(0);
    EXPECT_EQ(Next(first), u"(end)");
    LogPrintf(kLogProblem, "%s %d", "one", 1);
    LogPrintfW(kLogTrace, u"two");
    LogCursor* fromOldest = LogCursorOpen(kLogFromOldest);
    LogCursor* fromNow = LogCursorOpen(0);
    LogPrintfW(kLogSerious, u"three");

    for (const char16_t* expected : {u"one 1", u"two", u"three", u"(end)", u"(end)"}) EXPECT_EQ(Next(first), expected);
    EXPECT_EQ(CountKept(), 3);
    EXPECT_EQ(Next(fromNow), u"three");
    EXPECT_EQ(Next(fromOldest), u"one 1");
    EXPECT_EQ(Next(fromOldest), u"two");
    EXPECT_EQ(CountKept(), 2);
    LogCursorClose(fromOldest);
    LogCursorClose(fromNow);
    EXPECT_EQ(CountKept(), 0);
    LogPrintf(kLogNotice, "four");
    EXPECT_EQ(Next(first), u"four");
    LogCursorClose(first);
    LogPrintf(kLogNotice, "after");
    EXPECT_EQ(CountKept(), 0);
}

TEST(Log, KeepsOnlyTheLatestOfVeryManyMessages) {
    LogCursor* cursor = LogCursorOpen(0);
    LogPrintf(kLogNotice, "0");
    EXPECT_EQ(Next(cursor), u"0");
    for (uint32_t i = 1; i <= kLogMostKept + 2; ++i) LogPrintf(kLogNotice, "%u", i);
    EXPECT_EQ(CountKept(), int(kLogMostKept));
    EXPECT_EQ(Next(cursor), u"3");
    EXPECT_EQ(Next(cursor), u"4");
    LogCursorClose(cursor);
    EXPECT_EQ(CountKept(), 0);
}

TEST(Log, DropsARepeatFromTheSameLineWithinTenSeconds) {
    TestClock clock;
    LogCursor* cursor = LogCursorOpen(0);
    auto log = [](int line, const char* text) { LogPrintfOnce(kLogNotice, "Test.cpp", line, "%s", text); };
    log(1, "100%s");
    log(1, "100%s");
    log(2, "100%s");
    log(1, "other");
    TimeOverrideAdvance(9999);
    log(1, "100%s");
    TimeOverrideAdvance(1);
    log(1, "100%s");
    for (const char16_t* expected : {u"100%s", u"100%s", u"other", u"100%s", u"(end)"})
        EXPECT_EQ(Next(cursor), expected);
    LogCursorClose(cursor);
}

TEST(Log, CallsUpToFourListeners) {
    static int s_calls;
    static const LogCallback kListeners[] = {
        [](int, const char16_t*) { s_calls += 1; },     [](int, const char16_t*) { s_calls += 10; },
        [](int, const char16_t*) { s_calls += 100; },   [](int, const char16_t*) { s_calls += 1000; },
        [](int, const char16_t*) { s_calls += 10000; },
    };
    for (LogCallback listener : kListeners) LogAddCallback(listener);
    LogPrintf(kLogTrace, "");
    EXPECT_EQ(s_calls, 1111);
    LogRemoveCallback(kListeners[1]);
    LogRemoveCallback(kListeners[4]);
    LogPrintf(kLogTrace, "");
    EXPECT_EQ(s_calls, 1111 + 1101);
    EXPECT_EXIT(LogPrintf(4, ""), ::testing::ExitedWithCode(1), "");
    for (LogCallback listener : kListeners) LogRemoveCallback(listener);
}

}  // namespace
