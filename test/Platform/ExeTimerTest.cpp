#include <gtest/gtest.h>

#include <atomic>

#include "Base/rtl/Time.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeTimer.h"

namespace {

// What a timer's procedure does, and how often it has run. Each test makes a Runs of its own.
struct Runs {
    std::atomic<int> count = 0;
    std::atomic<int32_t> next = kExeTimerNever;
    std::atomic<bool> isHeld = false;
    PropContext* context = nullptr;

    void Await(int runs) {
        while (count < runs) ExeSleep(1);
    }
};

int32_t Procedure(UserWord user) {
    auto* run = reinterpret_cast<Runs*>(user);
    run->context = PropContextCurrent();
    ++run->count;
    while (run->isHeld) ExeSleep(1);
    return run->next;
}

ExeTimer* Create(Runs& run, int32_t delay, PropContext* context = nullptr) {
    ExeTimer* timer;
    ExeTimerCreate(timer, Procedure, delay, reinterpret_cast<UserWord>(&run), context);
    return timer;
}

TEST(ExeTimer, RunsInItsContextWhenDueAndAsOftenAsItAsks) {
    PropContext* context = PropContextCreate(kPropEmpty);
    Runs run;
    uint32_t start = ExeTimeMs();
    run.next = 20;
    ExeTimer* timer = Create(run, 20, context);
    run.Await(2);
    EXPECT_GE(ExeTimeMs() - start, 40u);
    ExeTimerDestroy(timer, kExeTimerWait);
    EXPECT_EQ(run.context, context);
    PropContextDestroy(context);
}

TEST(ExeTimer, FollowsTheLatestDelay) {
    constexpr int32_t kFar = 1'000'000;
    const struct {
        int32_t first, second;
        uint32_t flags;
        bool runs;
    } cases[] = {
        {kExeTimerNever, 0, 0, true},
        {kExeTimerNever, 0, kExeTimerSoonerOnly, true},
        {kFar, 0, kExeTimerSoonerOnly, true},
        {10, kFar, kExeTimerSoonerOnly, true},
        {10, kExeTimerNever, kExeTimerSoonerOnly, true},
        {200, kFar, 0, false},
        {200, kExeTimerNever, 0, false},
        {200, -2, 0, false},  // an invalid delay counts as two minutes
    };
    for (const auto& [first, second, flags, runs] : cases) {
        for (bool isInTime = false; !isInTime;) {
            Runs run;
            const uint32_t start = ExeTimeMs();
            ExeTimer* timer = Create(run, first);
            ExeTimerSetDelay(timer, second, flags);
            // On a busy machine, the timer may have run by now.
            isInTime = runs || ExeTimeMs() - start < uint32_t(first);
            if (runs)
                run.Await(1);
            else
                ExeSleep(250);
            EXPECT_TRUE(!isInTime || run.count == runs) << first << ' ' << second << ' ' << flags;
            ExeTimerDestroy(timer, kExeTimerWait);
        }
    }
}

TEST(ExeTimer, CanBeWokenWhileItRuns) {
    Runs run;
    run.next = 1'000'000;
    run.isHeld = true;
    ExeTimer* timer = Create(run, 0);
    run.Await(1);
    ExeTimerSetDelay(timer, 0);
    run.isHeld = false;
    run.Await(2);
    ExeTimerDestroy(timer, kExeTimerWait);
}

TEST(ExeTimer, NeverRunsAgainOnceDestroyed) {
    for (int i = 0; i < 200; ++i) {
        Runs run;  // destroyed right after the timer
        run.next = 0;
        ExeTimer* timer = Create(run, 0);
        if (i % 2) run.Await(1);
        ExeTimerDestroy(timer, kExeTimerWait);
    }
}

}  // namespace
