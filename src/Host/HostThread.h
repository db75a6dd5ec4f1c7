// Threads, and events to wait for.
#pragma once

#include <cstdint>

constexpr uint32_t kHostNoLimit = 0xFFFFFFFF;

// Starts a thread. Returns null if the system has no room for another one. The caller closes the handle with
// HostThreadClose, which doesn't end the thread.
struct HostThread;
HostThread* HostThreadStart(uint32_t (*procedure)(void* argument), void* argument, const char* name);
// Waits until the thread ends. Returns false if it is still running, or is the calling thread itself.
bool HostThreadWait(HostThread* thread, uint32_t ms, uint32_t* exitCode = nullptr);
void HostThreadClose(HostThread* thread);
uint32_t HostThreadId();  // the calling thread, as signals and the system's tools name it

// An event stays set: all threads that wait for it continue, and later waits return at once.
struct HostEvent;
HostEvent* HostEventCreate();
void HostEventClose(HostEvent* event);
void HostEventSet(HostEvent* event);
bool HostEventWait(HostEvent* event, uint32_t ms);  // false: the time is up
