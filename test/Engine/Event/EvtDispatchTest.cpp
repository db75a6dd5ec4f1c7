#include <gtest/gtest.h>

#include <string>

#include "Engine/Event/EvtDispatch.h"
#include "Engine/Event/EvtTimer.h"

namespace {

EvtHandlerLists* s_handlers;
std::string s_calls;

class EvtHandlers : public ::testing::Test {
protected:
    EvtHandlers() { s_handlers = &m_handlers; }

    EvtHandlerLists m_handlers;
};

void Nothing(const EvtInfo&) {}

// A handler that logs its letter and then runs its action.
template <char Letter, void (*Action)(const EvtInfo&) = Nothing>
void Handler(const EvtInfo& info, const void*) {
    s_calls += Letter;
    Action(info);
}

void Add(EvtHandler handler, int32_t priority = 0) {
    EvtHandlerListAdd(*s_handlers, EvtType::kKeyDown, handler, priority);
}
void Remove(EvtHandler handler) { EvtHandlerListRemove(*s_handlers, EvtType::kKeyDown, handler); }

std::string Dispatch() {
    s_calls.clear();
    EvtHandlerListDispatch(*s_handlers, kEvtLive, EvtType::kKeyDown, 0, nullptr);
    return s_calls;
}

TEST_F(EvtHandlers, RunByPriorityAndThenInTheOrderTheyWereAdded) {
    Add(Handler<'c'>, 0);
    Add(Handler<'a'>, 1);
    Add(Handler<'e'>, -1);
    Add(Handler<'b'>, 1);
    Add(Handler<'d'>, 0);
    EXPECT_EQ(Dispatch(), "abcde");
}

void Stop(const EvtInfo& info) { *info.stop = true; }

TEST_F(EvtHandlers, CanStopTheHandlersBelow) {
    Add(Handler<'a', Stop>, 1);
    Add(Handler<'b'>);
    EXPECT_EQ(Dispatch(), "a");
}

void Change(const EvtInfo&) {
    Remove(Handler<'b', Change>);
    Remove(Handler<'c'>);
    Add(Handler<'x'>, 2);  // too late for the current dispatch
    Add(Handler<'y'>);
}

TEST_F(EvtHandlers, CanBeAddedAndRemovedDuringADispatch) {
    Add(Handler<'a'>, 1);
    Add(Handler<'b', Change>);
    Add(Handler<'c'>);
    Add(Handler<'d'>);
    EXPECT_EQ(Dispatch(), "abdy");
    EXPECT_EQ(Dispatch(), "xady");
}

void DispatchOnceMore(const EvtInfo& info) {
    static int s_depth = 0;
    if (s_depth++ == 0) EvtHandlerListDispatch(*s_handlers, info.origin, info.type, 0, nullptr);
}

TEST_F(EvtHandlers, RunOnlyUpToTheCurrentOneInANestedDispatch) {
    Add(Handler<'a'>);
    Add(Handler<'b', DispatchOnceMore>);
    Add(Handler<'c'>);
    EXPECT_EQ(Dispatch(), "ababc");
}

EvtTimerQueue s_timers;
std::string s_fired;

void OnTimer(const EvtInfo& info, const void* data) {
    EXPECT_EQ(info.type, EvtType::kTimer);
    auto& timer = *static_cast<const EvtTimerData*>(data);
    s_fired += std::to_string(timer.user) + "@" + std::to_string(timer.elapsedMs) + " ";
}

std::string Fired(uint32_t now) {
    s_fired.clear();
    EvtTimerQueueRun(s_timers, now);
    return s_fired;
}

TEST(EvtTimers, FireOnceWithTheFirstFrameThatIsLateEnough) {
    constexpr uint32_t kStart = 0xFFFFFF00;  // the clock wraps around during this test
    EvtTimerQueueAdd(s_timers, kStart, 0.3f, OnTimer, 3);
    EvtTimerQueueAdd(s_timers, kStart, 0.2f, OnTimer, 1);
    EvtTimerQueueAdd(s_timers, kStart, 0.2f, OnTimer, 2);
    EvtTimerQueueAdd(s_timers, kStart, 0.2f, OnTimer, 9);
    EvtTimerQueueRemove(s_timers, OnTimer, 9);
    EvtTimerQueueRemove(s_timers, OnTimer, 9);
    EXPECT_EQ(Fired(kStart + 199), "");
    EXPECT_EQ(Fired(kStart + 200), "1@200 2@200 ");
    EXPECT_EQ(Fired(kStart + 305), "3@305 ");
    EXPECT_EQ(Fired(kStart + 900), "");
}

void Repeat(const EvtInfo&, const void*) {
    s_fired += "again ";
    EvtTimerQueueAdd(s_timers, 1000, 0, Repeat, 0);
}

TEST(EvtTimers, WaitForTheNextFrameWhenTheySetThemselvesAgain) {
    EvtTimerQueueAdd(s_timers, 900, 0, Repeat, 0);
    EvtTimerQueueAdd(s_timers, 900, 0.1f, OnTimer, 5);
    EXPECT_EQ(Fired(1000), "again 5@100 ");
    EXPECT_EQ(Fired(1000), "again ");
}

}  // namespace
