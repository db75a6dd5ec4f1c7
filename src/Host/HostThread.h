// Threads and the events they wait on.
#pragma once

#include <cstdint>

constexpr uint32_t kHostNoLimit = 0xFFFFFFFF;

struct HostThread;

// Runs at once. The handle is closed by its owner, which does not end the thread.
HostThread* HostThreadStart(uint32_t (*procedure)(void* argument), void* argument, const char* name);
bool HostThreadWait(HostThread* thread, uint32_t ms, uint32_t* exitCode = nullptr);  // false: still running
void HostThreadClose(HostThread* thread);

// An automatic event frees one waiter for each time it is set; a manual one frees all until it is reset.
struct HostEvent;
HostEvent* HostEventCreate(bool isManual);
void HostEventClose(HostEvent* event);
void HostEventSet(HostEvent* event);
void HostEventReset(HostEvent* event);
bool HostEventWait(HostEvent* event, uint32_t ms);  // false: the time is over
// The index of the event that was set, or -1 when the time is over. The first one that is set wins.
int HostEventWaitAny(HostEvent* const* events, int count, uint32_t ms);
