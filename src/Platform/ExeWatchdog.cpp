#include "Platform/ExeWatchdog.h"

#include <cstdlib>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeThread.h"
#include "Platform/OsInput.h"

namespace {

constexpr uint32_t kKeyCheckMs = 5000;
constexpr uint32_t kThreadsEndMs = 10000;
constexpr OsKeyCode kKeys[] = {OsKeyCode('D'), OsKeyCode('L'), kKeyAlt, kKeyShift, kKeyCtrl};

HostThread* s_thread;
HostEvent* s_stop;

bool AreKeysDown() {
    for (OsKeyCode key : kKeys)
        if (!OsInputIsKeyDownAsync(key)) return false;
    return true;
}

uint32_t WatchKeys(void*) {
    while (!HostEventWait(s_stop, kKeyCheckMs))
        if (AreKeysDown()) EdReportDeadlock();
    return 0;
}

uint32_t CountThreads() {
    uint32_t count = 0;
    ExeThreadVisit([](ExeThreadRecord&, void* context) { ++*static_cast<uint32_t*>(context); }, &count);
    return count;
}

}  // namespace

void ExeWatchdogStart() {
    if (s_thread) return;
    [[maybe_unused]] static const int s_registeredOnce = std::atexit([] { ExeWatchdogStop(kThreadsEndMs); });
    s_stop = HostEventCreate();
    // Not ThreadCreate: the watchdog must not be in the list of threads that it watches.
    s_thread = HostThreadStart(WatchKeys, nullptr, "Watchdog");
    if (!s_thread) EdAssert("_beginthreadex");
}

void ExeWatchdogStop(uint32_t waitMs) {
    if (s_thread) {
        HostEventSet(s_stop);
        HostThreadWait(s_thread, kHostNoLimit);
        HostThreadClose(s_thread);
        HostEventClose(s_stop);
        s_thread = nullptr;
    }
    uint32_t start = ExeTimeMs();
    while (CountThreads() && ExeTimeMs() - start < waitMs) ExeSleep(10);
    if (!CountThreads()) return;
    LogPrintf(kLogProblem, "Deadlock on shutdown");
    EdReportDeadlock();
}
