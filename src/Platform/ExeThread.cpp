#include "Platform/ExeThread.h"

#include <chrono>
#include <thread>

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"

namespace {

// Never destroyed: threads come and go until the process is gone.
struct ThreadList {
    OsCriticalSection lock;
    List<ExeThreadRecord, &ExeThreadRecord::link> threads;
};
ThreadList& s_list = *new ThreadList;

uint32_t Run(void* argument) {
    auto* self = static_cast<ExeThreadRecord*>(argument);
    {
        OsLockGuard hold(s_list.lock);
        self->id = HostThreadId();
    }
    uint32_t exitCode = self->procedure(*self);
    OsLockGuard hold(s_list.lock);
    delete self;  // this also removes the thread from the list
    return exitCode;
}

}  // namespace

HostThread* ThreadCreate(ExeThreadProc procedure, UserWord data, const char16_t* name) {
    auto* record = new ExeThreadRecord{.link = {}, .procedure = procedure, .data = data, .name = {}, .id = 0};
    StrCopyW(record->name, name, std::size(record->name));
    char narrowName[16];
    StrToAnsi(narrowName, name, sizeof narrowName);

    OsLockGuard hold(s_list.lock);
    s_list.threads.InsertLast(record);
    HostThread* thread = HostThreadStart(Run, record, narrowName);
    if (!thread) {
        LogPrintf(kLogProblem, "No thread for %s", narrowName);
        EdAssert("_beginthreadex");  // what reports call this failure on all systems
    }
    return thread;
}

// Crash reports also call this, in broken processes where the lock may never be free again. After a second it gives up,
// and the report lacks the threads.
void ExeThreadVisit(void (*visitor)(ExeThreadRecord& thread, void* context), void* context) {
    std::unique_lock hold(s_list.lock.mutex, std::defer_lock);
    for (int tries = 0; !hold.try_lock(); ++tries) {
        if (tries == 100) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    for (ExeThreadRecord* thread : s_list.threads) visitor(*thread, context);
}
