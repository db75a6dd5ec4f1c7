#include "Host/HostThread.h"

#include <pthread.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <mutex>

#include "Host/HostCrash.h"

struct HostEvent {
    bool isManual;
    std::mutex lock;
    std::condition_variable change;
    uint32_t waiting = 0;
    uint32_t free = 0;  // how many waiters may go on
};

// Shared by the thread and the owner of its handle; the last one frees it.
struct HostThread {
    uint32_t (*procedure)(void* argument);
    void* argument;
    char name[16];
    pthread_t thread;
    bool isJoined = false;
    uint32_t exitCode = 0;
    HostEvent ended = {.isManual = true};
    std::atomic<int> users = 2;
};

namespace {

void Release(HostThread* thread) {
    if (--thread->users == 0) delete thread;
}

void* Run(void* argument) {
    auto* self = static_cast<HostThread*>(argument);
    pthread_setname_np(pthread_self(), self->name);
    HostCrashStack crashStack;
    self->exitCode = self->procedure(self->argument);
    HostEventSet(&self->ended);
    Release(self);
    return nullptr;
}

}  // namespace

HostThread* HostThreadStart(uint32_t (*procedure)(void* argument), void* argument, const char* name) {
    auto* thread = new HostThread{.procedure = procedure, .argument = argument, .name = {}, .thread = {}};
    std::strncpy(thread->name, name, sizeof thread->name - 1);
    if (pthread_create(&thread->thread, nullptr, Run, thread) == 0) return thread;
    delete thread;
    return nullptr;
}

bool HostThreadWait(HostThread* thread, uint32_t ms, uint32_t* exitCode) {
    if (pthread_equal(thread->thread, pthread_self()) || !HostEventWait(&thread->ended, ms)) return false;
    if (!thread->isJoined) pthread_join(thread->thread, nullptr);
    thread->isJoined = true;
    if (exitCode) *exitCode = thread->exitCode;
    return true;
}

void HostThreadClose(HostThread* thread) {
    if (!thread->isJoined) pthread_detach(thread->thread);
    Release(thread);
}

uint32_t HostThreadId() { return uint32_t(gettid()); }

HostEvent* HostEventCreate(bool isManual) { return new HostEvent{.isManual = isManual}; }
void HostEventClose(HostEvent* event) { delete event; }

void HostEventSet(HostEvent* event) {
    std::lock_guard hold(event->lock);
    if (event->isManual) {
        event->free = 1;
        event->change.notify_all();
    } else {
        event->free = std::min(event->free + 1, std::max(event->waiting, 1u));
        event->change.notify_one();
    }
}

void HostEventReset(HostEvent* event) {
    std::lock_guard hold(event->lock);
    event->free = 0;
}

bool HostEventWait(HostEvent* event, uint32_t ms) {
    std::unique_lock hold(event->lock);
    auto isFree = [&] { return event->free > 0; };
    bool isSet = true;
    ++event->waiting;
    if (ms == kHostNoLimit)
        event->change.wait(hold, isFree);
    else
        isSet = event->change.wait_for(hold, std::chrono::milliseconds(ms), isFree);
    --event->waiting;
    if (isSet && !event->isManual) --event->free;
    return isSet;
}
