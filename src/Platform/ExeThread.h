// Named threads. While a thread runs, it is in the list that the deadlock report goes through.
#pragma once

#include "Base/rtl/List.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/Types.h"
#include "Host/HostThread.h"

struct ExeThreadRecord {
    Link<ExeThreadRecord> link;
    uint32_t (*procedure)(ExeThreadRecord& self);  // returns the thread's exit code
    UserWord data;
    char16_t name[16];
    uint32_t id;  // the system's id; 0 until the thread runs
};
using ExeThreadProc = uint32_t (*)(ExeThreadRecord& self);

// The caller owns the result: call HostThreadWait, then HostThreadClose.
HostThread* ThreadCreate(ExeThreadProc procedure, UserWord data, const char16_t* name);

// Calls the visitor for each named thread, under the list's lock.
void ExeThreadVisit(void (*visitor)(ExeThreadRecord& thread, void* context), void* context);
