// The functions of Evt.h, except those that concern all contexts (EvtPump.cpp).

#include "Base/rtl/Time.h"
#include "Engine/Event/EvtContext.h"

namespace {

EvtContext& Current() {
    EvtContext* context = EvtGetContext();
    EdCheck(context != nullptr);
    return *context;
}

void Run(EvtContext& context) {
    if (!EvtContextStart(context)) EvtContextEnd(context);
}

}  // namespace

void EvtRunMain(EvtHandler start, EvtPiece data, const char16_t* recordPath) {
    EdCheck(!PropContextCurrent() && start);
    Run(*EvtContextCreate(start, data, recordPath));
}

void EvtRunPlayback(EvtHandler start, const char16_t* path) {
    EdCheck(!PropContextCurrent() && start && path);
    Run(*EvtContextCreatePlayback(start, path));
}

void EvtQuitContext() {
    EvtContext& context = Current();
    EvtQueueAdd(context.events, EvtType::kQuit);
    EvtContextWake(context, context.lastStepMs);  // this time has passed, so the next step begins at once
}

EvtContext* EvtGetContext() {
    EdCheck(PropContextCurrent() != nullptr);
    return reinterpret_cast<EvtContext*>(PropGet(kPropEvents));
}
bool EvtIsPlayback() {
    const EvtContext* context = PropContextCurrent() ? EvtGetContext() : nullptr;
    return context && context->isPlayback;
}
void EvtSetMapId(uint32_t id) { Current().mapId = id; }

void EvtHandlerAdd(EvtType type, EvtHandler handler, int32_t priority) {
    EvtHandlerListAdd(Current().handlers, type, handler, priority);
}
void EvtHandlerRemove(EvtType type, EvtHandler handler) { EvtHandlerListRemove(Current().handlers, type, handler); }

void EvtTimerAdd(EvtHandler procedure, UserWord user, float seconds) {
    EvtContext& context = Current();
    EvtTimerQueueAdd(context.timers, context.gameMs, seconds, procedure, user);
}
void EvtTimerRemove(EvtHandler procedure, UserWord user) { EvtTimerQueueRemove(Current().timers, procedure, user); }

bool EvtPost(EvtContext* context, uint32_t tag, uint32_t id, const void* data, uint32_t size) {
    return EvtPostEx(context, tag, id, {{data, size}});
}

bool EvtPostEx(EvtContext* context, uint32_t tag, uint32_t id, std::initializer_list<EvtPiece> pieces) {
    EdCheck(context != nullptr);
    // The recording contains this message already. Those with a connection's id as their tag still arrive.
    if (context->isPlayback && tag == 0) return true;
    EvtMessage head{.id = id, .tag = tag, .size = 0};
    for (const EvtPiece& piece : pieces) head.size += piece.size;
    return EvtQueueAdd(context->events, EvtType::kMessage, {&head, sizeof head}, pieces);
}

void EvtSignalRequest(EvtContext* context, uint32_t requestId) {
    EdCheck(context != nullptr);
    if (!context->isPlayback) {
        EvtQueueAdd(context->events, EvtType::kRequestDone, {&requestId, sizeof requestId});
        return;
    }
    OsLockGuard hold(context->requestLock);
    context->doneRequests.insert(requestId);
    bool isAwaited = context->awaitedRequest == requestId;
    hold.Leave();
    if (isAwaited) EvtContextWake(*context, TimeGetRealMs());
}
