#include "Host/HostThread.h"

#include <SDL_thread.h>
#include <pthread.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <mutex>

#include "Host/HostCrash.h"

struct HostEvent {
    std::mutex lock;
    std::condition_variable change;
    bool isSet = false;
};

// A thread's record, which the thread shares with the owner of its handle. The last of the two to release it frees it.
struct HostThread {
    uint32_t (*procedure)(void* argument);
    void* argument;
    char name[16];  // the longest that Linux allows
    pthread_t thread;
    bool isJoined = false;
    uint32_t exitCode = 0;
    HostEvent ended = {};
    std::atomic<int> users = 2;
};

namespace {

void Release(HostThread* thread) {
    if (--thread->users == 0) delete thread;
}

void* Run(void* argument) {
    auto* self = static_cast<HostThread*>(argument);
    pthread_setname_np(pthread_self(), self->name);
    HostCrashHandlerStack crashStack;  // so that even a stack overflow can be reported
    self->exitCode = self->procedure(self->argument);
    SDL_TLSCleanup();  // frees what SDL keeps for each thread that has called it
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

HostEvent* HostEventCreate() { return new HostEvent; }
void HostEventClose(HostEvent* event) { delete event; }

void HostEventSet(HostEvent* event) {
    std::lock_guard hold(event->lock);
    event->isSet = true;
    event->change.notify_all();
}

bool HostEventWait(HostEvent* event, uint32_t ms) {
    std::unique_lock hold(event->lock);
    auto isSet = [&] { return event->isSet; };
    if (ms != kHostNoLimit) return event->change.wait_for(hold, std::chrono::milliseconds(ms), isSet);
    event->change.wait(hold, isSet);
    return true;
}
