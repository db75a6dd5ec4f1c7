#include "Platform/ExeIo.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <thread>

#include "Base/rtl/Array.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Platform/ExeIoParts.h"
#include "Platform/ExeThread.h"

namespace {

// Never destroyed: the threads may outlive the static objects.
struct Pollers {
    std::mutex lock;
    std::condition_variable wake;
    Array<ExePollerProc> procedures{64};
    std::atomic<bool> haveWork = false;
    bool isStopping = false;
    HostThread* thread = nullptr;
};
Pollers& s_pollers = *new Pollers;

std::atomic<bool> s_hasQuit = false;
std::atomic<int> s_exitCode = 0;
OsCriticalSection s_startLock;
bool s_isRunning = false;

// Pollers can add and remove others, which takes effect in the next pass.
uint32_t CallPollers() {
    std::unique_lock hold(s_pollers.lock);
    Array<ExePollerProc> procedures = s_pollers.procedures;
    hold.unlock();

    uint32_t now = ExeTimeMs();
    uint32_t wait = kExeNoLimit;
    for (ExePollerProc procedure : procedures) {
        wait = std::min(wait, procedure(now));
        PropContextSetCurrent(nullptr);  // the next procedure must not see this one's context
    }
    return wait;
}

uint32_t RunPollers(ExeThreadRecord&) {
    for (;;) {
        s_pollers.haveWork = false;  // comes first, so that an ExePollersCallNow during the calls isn't lost
        std::chrono::milliseconds wait(CallPollers());
        std::unique_lock hold(s_pollers.lock);
        s_pollers.wake.wait_for(hold, wait, [] { return s_pollers.haveWork || s_pollers.isStopping; });
        if (s_pollers.isStopping) return 0;
    }
}

// Returns false if this is called on the pollers' own thread.
bool StopPollers() {
    {
        std::lock_guard hold(s_pollers.lock);
        s_pollers.isStopping = true;
        s_pollers.wake.notify_one();
    }
    if (!HostThreadWait(s_pollers.thread, kHostNoLimit)) return false;
    EdCheck(s_pollers.procedures.IsEmpty());
    HostThreadClose(s_pollers.thread);
    s_pollers.isStopping = false;
    return true;
}

}  // namespace

int ExeRunMain() {
    s_hasQuit.wait(false);
    return s_exitCode;
}
void ExeQuit() {
    s_hasQuit = true;
    s_hasQuit.notify_all();
}
void ExePrintAndSetExitCode(std::string_view text) {
    std::fprintf(stderr, "%.*s\n", int(text.size()), text.data());
    s_exitCode = 1;
}

void ExeSleep(uint32_t ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

void ExeIoEnsureStarted() {
    OsLockGuard hold(s_startLock);
    if (s_isRunning) return;
    [[maybe_unused]] static const int s_registeredOnce = std::atexit(ExeIoShutdown);
    s_isRunning = true;
    s_pollers.thread = ThreadCreate(RunPollers, 0, u"W9xWorker");  // both threads of the pool have this name
    ExeIoFilesStart();
}

// The files stop last, as the other parts may still write something.
void ExeIoShutdown() {
    OsLockGuard hold(s_startLock);
    if (!s_isRunning) return;
    hold.Leave();  // the threads may call ExeIoEnsureStarted while they end
    if (!StopPollers()) {
        // A library has ended the program in the middle of the game, as some do when the display goes away. An orderly
        // end isn't possible then, but what is queued is still written to the disk.
        ExeIoFilesStop();
        std::_Exit(1);
    }
    W9xSockStop();
    ExeLookupStop();
    ExeTimerShutdown();
    ExeIoFilesStop();
    hold.Enter();
    s_isRunning = false;
}

void ExePollerAdd(ExePollerProc procedure) {
    ExeIoEnsureStarted();
    {
        std::lock_guard hold(s_pollers.lock);
        s_pollers.procedures.Add(procedure);
    }
    ExePollersCallNow();
}

void ExePollerRemove(ExePollerProc procedure) {
    std::lock_guard hold(s_pollers.lock);
    Array<ExePollerProc>& procedures = s_pollers.procedures;
    ExePollerProc* found = std::find(procedures.begin(), procedures.end(), procedure);
    EdCheck(found != procedures.end());
    *found = procedures.Last();
    procedures.RemoveLast();
}

void ExePollersCallNow() {
    if (s_pollers.haveWork.exchange(true)) return;
    std::lock_guard hold(s_pollers.lock);
    s_pollers.wake.notify_one();
}
