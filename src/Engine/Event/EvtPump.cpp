// Runs all contexts on the game thread, and quits the program with the last one.

#include <algorithm>
#include <atomic>
#include <utility>

#include "Base/rtl/Handle.h"
#include "Base/rtl/Time.h"
#include "Engine/Event/EvtContext.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"

namespace {

constinit OsCriticalSection s_lock;
Array<EvtContext*> s_contexts;    // only those that have started
uint32_t s_order;                 // counts up, so that contexts take turns if they are due at the same time
uint32_t s_living;                // how many contexts exist, whether they have started or not
std::atomic<bool> s_isQuitting;   // never reset
std::atomic<uint32_t> s_frameMs;  // from one step of a context to the next, unless EvtContextWake was called
HandleRec* s_device;

void SetDue(EvtContext& context, uint32_t ms) { context.due = {ms, s_order++}; }

void QuitAll(uint32_t ms) {
    s_isQuitting = true;
    for (EvtContext* context : s_contexts) SetDue(*context, ms);
    ExePollersCallNow();
}

UserWord CreateState() {
    OsLockGuard hold(s_lock);
    if (s_living++ == 0) ExePollerAdd(EvtPump);
    return reinterpret_cast<UserWord>(new EvtContext);
}

void DestroyState(UserWord state) {
    auto* context = reinterpret_cast<EvtContext*>(state);
    HandleCloseSafe(std::exchange(s_device, nullptr));

    OsLockGuard hold(s_lock);
    if (!s_isQuitting) QuitAll(context->lastStepMs);  // when one context ends, the others have to follow
    if (EvtContext** at = std::find(s_contexts.begin(), s_contexts.end(), context); at != s_contexts.end())
        s_contexts.RemoveAt(uint32_t(at - s_contexts.begin()));
    delete context;
    if (--s_living) return;
    ExePollerRemove(EvtPump);
    TimeSetModeReal();
    ExeQuit();
}

}  // namespace

void EvtRegister() {
    PropRegisterSlot(kPropEvents, CreateState);
    PropRegisterSlotDestroy(kPropEvents, DestroyState);
    EdSetReportSection("Game Context", EvtContextDescribe);
}

void EvtSetFrameRate(uint32_t framesPerSecond) {
    // 1000 / framesPerSecond, rounded up.
    s_frameMs = framesPerSecond ? (1000 + framesPerSecond - 1) / framesPerSecond : 0;
}
void EvtGrAttach(HandleRec* device) {
    EdCheck(device && !s_device);
    s_device = HandleCreateDuplicate(device);
}

bool EvtContextStart(EvtContext& context) {
    OsLockGuard hold(s_lock);
    if (s_isQuitting) return false;
    SetDue(context, context.lastStepMs);
    s_contexts.Add(&context);
    ExePollersCallNow();
    return true;
}

void EvtContextWake(EvtContext& context, uint32_t ms) {
    OsLockGuard hold(s_lock);
    if (TimeBefore()(context.due.ms, ms)) return;
    SetDue(context, ms);
    ExePollersCallNow();
}

uint32_t EvtPump(uint32_t now) {
    EvtContext* context;
    {
        OsLockGuard hold(s_lock);
        if (s_contexts.IsEmpty()) return kExeNoLimit;
        context = *std::min_element(s_contexts.begin(), s_contexts.end(),
                                    [](EvtContext* a, EvtContext* b) { return EvtDueBefore()(a->due, b->due); });
        if (TimeBefore()(now, context->due.ms)) return context->due.ms - now;
        // Threads always wake a little late. The next step counts from the time when the current step was due, so that
        // these delays don't add up and lower the frame rate.
        bool isLate = now - context->due.ms >= s_frameMs;
        SetDue(*context, (isLate ? now : context->due.ms) + s_frameMs);
    }
    EvtContextStep(*context, now);
    PropContextSetCurrent(nullptr);
    return 0;
}

bool EvtPumpIsQuitting() { return s_isQuitting; }

void EvtQuit() {
    if (EvtIsPlayback()) return;  // ignored: a replay only quits at the end of its recording
    OsLockGuard hold(s_lock);
    if (s_living == 0) {
        s_isQuitting = true;
        return ExeQuit();
    }
    QuitAll(TimeGetRealMs());
}
