#include "Engine/Event/EvtContext.h"

#include <algorithm>
#include <cstring>

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Engine/Event/EvtOs.h"

namespace {

constexpr int32_t kLongestStepMs = 600'000;  // for the game, longer pauses (as in a debugger) last only this long

// Returns a copy, because the event's data may not be aligned.
template <class T>
T Read(const EvtRecord& event) {
    EdCheck(event.size >= sizeof(T));
    T data;
    std::memcpy(&data, event.data, sizeof data);
    return data;
}

template <class T>
void Send(EvtContext& context, EvtType type, const T& data) {
    EvtDispatchEvent(context, {.type = type, .isFromLiveSession = true, .size = sizeof data, .data = &data});
}

EvtContext* Create(EvtHandler start) {
    PropContext* prop = PropContextCreate(kPropInteractive);
    auto* context = reinterpret_cast<EvtContext*>(prop->slots[kPropEvents]);
    EdCheck(context != nullptr);
    context->prop = prop;
    context->createdMs = context->lastStepMs = TimeGetRealMs();
    EvtHandlerListAdd(context->handlers, EvtType::kStart, start, 0);
    return context;
}

void Quit(EvtContext& context) {
    const bool isLiveSession = context.events.isLiveSession;
    EvtDispatchEvent(context, {.type = EvtType::kQuit, .isFromLiveSession = isLiveSession, .size = 0, .data = nullptr});
}

void StepLive(EvtContext& context, EvtNumber elapsed) {
    if (!context.isStarted) return EvtDispatchQueued(context);  // the start event comes before everything else
    Send(context, EvtType::kElapsed, elapsed);
    EvtDispatchQueued(context);
    if (context.isQuitting) return;
    Send(context, EvtType::kFrame, elapsed);
    Send(context, EvtType::kFrameCheck, EvtFrameChecksums(context.checksums));  // records the checksums for replays
}

void Record(EvtContext& context, const EvtRecord& event) {
    if (context.recordPath.empty()) return;
    const bool isFull = !EvtRecorderAdd(context.recorder, event);
    if (!isFull) return;
    // Discards the recording, because it would lack its end.
    context.recorder.records.Free();
    context.recordPath.clear();
}

}  // namespace

EvtContext* EvtContextCreate(EvtHandler start, EvtPiece data, const char16_t* recordPath) {
    EvtContext* context = Create(start);
    if (recordPath) context->recordPath = recordPath;
    EvtStart head{.fileTime = ExeTimeFileTime(), .startMs = context->lastStepMs, .size = data.size};
    EvtQueueAdd(context->events, EvtType::kStart, {&head, sizeof head}, {data});
    return context;
}

// Queues no start event, because the recording has one.
EvtContext* EvtContextCreatePlayback(EvtHandler start, const char16_t* path) {
    EvtContext* context = Create(start);
    context->isPlayback = true;
    context->events.isLiveSession = false;
    EvtPlaybackLoad(context->playback, path);
    return context;
}

bool EvtContextStep(EvtContext& context, uint32_t now) {
    int32_t elapsed = std::clamp(int32_t(now - context.lastStepMs), 0, kLongestStepMs);
    context.lastStepMs = now;
    PropContextSetCurrent(context.prop);
    EvtPumpWindowMessages(context.events);

    if (EvtPumpIsQuitting())
        Quit(context);
    else if (!context.isPlayback)
        StepLive(context, {uint32_t(elapsed)});
    else if (EvtQueueIsEmpty(context.playback))
        Quit(context);
    else
        EvtPlaybackRunFrame(context);

    if (!context.isQuitting) return true;
    EvtContextEnd(context);
    return false;
}

void EvtContextEnd(EvtContext& context) {
    const char16_t* path = context.recordPath.c_str();
    if (*path && !EvtRecorderWriteFile(context.recorder, path))
        LogPrintf(kLogProblem, "No event recording in '%S'", path);
    PropContextDestroy(context.prop);
}

bool EvtContextDescribe(char* text, size_t size) {
    PropContext* prop = PropContextCurrent();
    auto* context = prop ? reinterpret_cast<EvtContext*>(prop->slots[kPropEvents]) : nullptr;
    if (!context) return false;
    constexpr uint32_t kIsInteractive = 0x1, kIsPlayback = 0x4, kIsStarted = 0x40, kIsQuitting = 0x80;
    uint32_t flags = kIsInteractive | context->origin << 8;
    if (context->isPlayback) flags |= kIsPlayback;
    if (context->isStarted) flags |= kIsStarted;
    if (context->isQuitting) flags |= kIsQuitting;
    uint32_t seconds = (context->lastStepMs - context->createdMs) / 1000;
    StrPrintfA(text, size, "MapId: %u\r\nFlags: 0x%x\r\nElapsedTime: %02u:%02u:%02u\r\n", context->mapId, flags,
               seconds / 3600, seconds / 60 % 60, seconds % 60);
    return true;
}

void EvtDispatchEvent(EvtContext& context, const EvtRecord& event, bool isReplayed) {
    uint32_t origin = 0;
    if (isReplayed) origin |= kEvtReplayed;
    if (event.isFromLiveSession) origin |= kEvtLive;
    EvtFrameChecksums* checksums = nullptr;
    EvtOsTrack(event);
    switch (event.type) {
        case EvtType::kStart: {
            auto start = Read<EvtStart>(event);
            TimeOverrideSet(start.startMs, start.fileTime);
            TimeSetModeOverride();
            context.gameMs = start.startMs;
            context.isStarted = true;
            break;
        }
        case EvtType::kElapsed: context.gameMs = TimeOverrideAdvance(Read<EvtNumber>(event).value); break;
        case EvtType::kFrame:
            EvtTimerQueueRun(context.timers, context.gameMs);
            context.checksums = {};
            checksums = &context.checksums;
            break;
        case EvtType::kFrameCheck: {
            EvtReplayMismatch sums{.recorded = Read<EvtFrameChecksums>(event), .current = context.checksums};
            if (sums.recorded != sums.current)
                EvtHandlerListDispatch(context.handlers, origin, EvtType::kReplayMismatch, sizeof sums, &sums);
            break;
        }
        case EvtType::kQuit: context.isQuitting = true; break;
        default: break;
    }
    Record(context, event);
    if (uint32_t(event.type) >= kEvtHandledTypes) return;
    context.origin = origin;
    EvtHandlerListDispatch(context.handlers, origin, event.type, event.size, event.data, checksums);
    context.origin = 0;
}

void EvtDispatchQueued(EvtContext& context) {
    EvtQueueIter events(context.events);
    for (EvtRecord event; events.Next(event);) EvtDispatchEvent(context, event);
}
