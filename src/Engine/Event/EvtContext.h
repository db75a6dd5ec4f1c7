// An event context: its handlers, its queues and its clock. Each PropContext (Prop.h) has one.
#pragma once

#include <string>
#include <unordered_set>

#include "Base/rtl/Prop.h"
#include "Engine/Event/EvtDispatch.h"
#include "Engine/Event/EvtQueue.h"
#include "Engine/Event/EvtRec.h"
#include "Engine/Event/EvtTimer.h"

struct EvtContext {
    PropContext* prop = nullptr;
    bool isPlayback = false;
    bool isStarted = false;
    bool isQuitting = false;
    uint32_t origin = 0;  // EvtOrigin of the event that is being handled
    EvtHandlerLists handlers;
    EvtTimerQueue timers;
    EvtQueue events;
    EvtQueue playback;              // the part of the recording that hasn't been replayed yet
    EvtFrameChecksums checksums{};  // of the latest frame

    EvtDue due{};  // when the next step is due; guarded by the pump's lock

    uint32_t createdMs = 0;
    uint32_t lastStepMs = 0;
    uint32_t gameMs = 0;  // the time that timers use
    uint32_t mapId = 0;

    std::u16string recordPath;  // empty: nothing is recorded
    EvtRecorder recorder;

    // A replay waits at each recorded kRequestDone until its own file request is done, too.
    OsCriticalSection requestLock;
    std::unordered_set<uint32_t> doneRequests;
    uint32_t awaitedRequest = 0;
};

EvtContext* EvtContextCreate(EvtHandler start, EvtPiece data, const char16_t* recordPath = nullptr);
EvtContext* EvtContextCreatePlayback(EvtHandler start, const char16_t* path);
bool EvtContextStart(EvtContext& context);               // false: the program is quitting
bool EvtContextStep(EvtContext& context, uint32_t now);  // false: this was the last step, and the context is destroyed
void EvtContextEnd(EvtContext& context);
bool EvtContextDescribe(char* text, size_t size);  // describes the current context for crash reports
// Makes the next step due at `ms` at the latest. Any thread may call this.
void EvtContextWake(EvtContext& context, uint32_t ms);

// A poller (ExeIo.h), which runs one step of the context that is due first.
uint32_t EvtPump(uint32_t now);
bool EvtPumpIsQuitting();

void EvtDispatchEvent(EvtContext& context, const EvtRecord& event, bool isReplayed = false);
void EvtDispatchQueued(EvtContext& context);  // dispatches the events queued so far, but none that are added meanwhile

void EvtPlaybackLoad(EvtQueue& playback, const char16_t* path);
void EvtPlaybackRunFrame(EvtContext& context);  // replays events up to the end of a recorded frame
