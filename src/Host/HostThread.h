// Threads, and events to wait for.
#pragma once

#include <cstdint>

constexpr uint32_t kHostNoLimit = 0xFFFFFFFF;

// Runs at once; null when the system has no room for another thread. The handle is closed by its owner, which does not
// end the thread.
struct HostThread;
HostThread* HostThreadStart(uint32_t (*procedure)(void* argument), void* argument, const char* name);
bool HostThreadWait(HostThread* thread, uint32_t ms, uint32_t* exitCode = nullptr);  // false: it runs, or calls this
void HostThreadClose(HostThread* thread);
uint32_t HostThreadId();  // the calling thread, as signals and the system's tools name it

// Once it is set, everyone who waits for it goes on, then and later.
struct HostEvent;
HostEvent* HostEventCreate();
void HostEventClose(HostEvent* event);
void HostEventSet(HostEvent* event);
bool HostEventWait(HostEvent* event, uint32_t ms);  // false: the time is over
