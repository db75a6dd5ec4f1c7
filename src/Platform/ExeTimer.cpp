#include "Platform/ExeTimer.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

#include "Base/rtl/Log.h"
#include "Base/rtl/PriQ.h"
#include "Base/rtl/Time.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeIoParts.h"
#include "Platform/ExeThread.h"

struct ExeTimer {
    PriQNode<ExeTimer, uint32_t> due;
    ExeTimerProc procedure;
    UserWord user;
    PropContext* context;
    bool isDestroyed = false;  // destroyed while its procedure ran
    bool hasWarned = false;
};

namespace {

constexpr int32_t kInsteadOfNegativeMs = 120'000;

// Never destroyed: the thread may outlive the static objects.
struct State {
    std::mutex lock;
    std::condition_variable wake;
    std::condition_variable ended;
    PriQ<ExeTimer, &ExeTimer::due, TimeBefore> queue;
    ExeTimer* running = nullptr;
    bool isStopping = false;
    HostThread* thread = nullptr;
};
State& s_timers = *new State;

void Schedule(ExeTimer* timer, int32_t delay, uint32_t flags) {
    if (delay < 0) {
        if (!timer->hasWarned)
            LogPrintf(kLogProblem, "ExeTimer: negative sleep from %p", reinterpret_cast<const void*>(timer->procedure));
        timer->hasWarned = true;
        delay = kInsteadOfNegativeMs;
    }
    uint32_t due = ExeTimeMs() + uint32_t(delay);
    if (timer->due.IsQueued()) {
        if ((flags & kExeTimerSoonerOnly) && !TimeBefore()(due, timer->due.priority)) return;
        s_timers.queue.Remove(timer);
    }
    s_timers.queue.Insert(timer, due);
    if (s_timers.queue.First() == timer) s_timers.wake.notify_one();
}

void RunOne(ExeTimer* timer, std::unique_lock<std::mutex>& hold) {
    s_timers.running = timer;
    hold.unlock();
    PropContextSetCurrent(timer->context);
    int32_t delay = timer->procedure(timer->user);
    PropContextSetCurrent(nullptr);
    hold.lock();
    s_timers.running = nullptr;
    s_timers.ended.notify_all();
    if (timer->isDestroyed)
        delete timer;
    else if (delay != kExeTimerNever)
        Schedule(timer, delay, kExeTimerSoonerOnly);  // someone may have asked for an earlier run meanwhile
}

uint32_t RunTimers(ExeThreadRecord&) {
    std::unique_lock hold(s_timers.lock);
    while (!s_timers.isStopping) {
        ExeTimer* first = s_timers.queue.First();
        int32_t wait = first ? int32_t(first->due.priority - ExeTimeMs()) : INT32_MAX;  // 0 or less: it is due
        if (wait > 0)
            s_timers.wake.wait_for(hold, std::chrono::milliseconds(wait));
        else
            RunOne(s_timers.queue.RemoveFirst(), hold);
    }
    return 0;
}

}  // namespace

void ExeTimerCreate(ExeTimer*& timer, ExeTimerProc procedure, int32_t delay, UserWord user, PropContext* context) {
    ExeIoEnsureStarted();  // ExeIoShutdown then stops our thread when the process exits
    std::lock_guard hold(s_timers.lock);
    timer = new ExeTimer{.due = {}, .procedure = procedure, .user = user, .context = context};
    if (!s_timers.thread) s_timers.thread = ThreadCreate(RunTimers, 0, u"ExeTimer");
    if (delay != kExeTimerNever) Schedule(timer, delay, 0);
}

void ExeTimerSetDelay(ExeTimer* timer, int32_t delay, uint32_t flags) {
    std::lock_guard hold(s_timers.lock);
    if (delay != kExeTimerNever)
        Schedule(timer, delay, flags);
    else if (timer->due.IsQueued() && !(flags & kExeTimerSoonerOnly))
        s_timers.queue.Remove(timer);
}

void ExeTimerDestroy(ExeTimer* timer, uint32_t flags) {
    std::unique_lock hold(s_timers.lock);
    EdCheck(!timer->isDestroyed);
    ExeTimerProc procedure = timer->procedure;
    if (timer->due.IsQueued()) s_timers.queue.Remove(timer);
    if (timer == s_timers.running)
        timer->isDestroyed = true;  // the timers' thread frees it
    else
        delete timer;

    if (!(flags & kExeTimerWait)) return;
    if (t_exeTimerNoWait) EdAssert("AssertCanWait");
    // Also waits for other timers that have this procedure.
    s_timers.ended.wait(hold, [=] { return !s_timers.running || s_timers.running->procedure != procedure; });
}

void ExeTimerShutdown() {
    std::unique_lock hold(s_timers.lock);
    if (!s_timers.thread) return;
    s_timers.isStopping = true;
    s_timers.wake.notify_one();
    hold.unlock();
    HostThreadWait(s_timers.thread, kHostNoLimit);
    HostThreadClose(s_timers.thread);
    s_timers.thread = nullptr;
    s_timers.isStopping = false;
    EdCheck(s_timers.queue.IsEmpty());
}
