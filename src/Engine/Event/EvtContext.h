// An event context: its handlers, its queues and its clock. It is the state of the events' slot in a thread's context.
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
    uint32_t mask = 0;  // EvtMask of the event that is being handled
    EvtHandlerLists handlers;
    EvtTimerQueue timers;
    EvtQueue events;
    EvtQueue playback;  // what is left of a recording
    EvtFrameResult frame{};

    EvtDue due{};  // its next step; under the pump's lock

    uint32_t createdMs = 0;
    uint32_t lastStepMs = 0;
    uint32_t gameMs = 0;
    uint32_t mapId = 0;

    std::u16string recordPath;  // empty: nothing is recorded
    EvtRecorder recorder;

    // A replay goes on only when the file requests are done that were done at that point.
    OsCriticalSection requestLock;
    std::unordered_set<uint32_t> doneRequests;
    uint32_t awaitedRequest = 0;
};

EvtContext* EvtContextCreate(EvtHandler start, EvtPiece data, const char16_t* recordPath = nullptr);
EvtContext* EvtContextCreatePlayback(EvtHandler start, const char16_t* path);
bool EvtContextStart(EvtContext& context);               // false: the program is quitting
bool EvtContextStep(EvtContext& context, uint32_t now);  // false: that was its last, and it is gone
void EvtContextEnd(EvtContext& context);
bool EvtContextDescribe(char* text, size_t size);       // the current one, for crash reports
void EvtContextWake(EvtContext& context, uint32_t ms);  // its next step comes by then. Any thread

// The poller that runs the contexts, one step a call.
uint32_t EvtPump(uint32_t now);
bool EvtPumpIsQuitting();

void EvtDispatchEvent(EvtContext& context, const EvtRecord& event, bool isReplayed);
void EvtDrain(EvtContext& context);  // dispatches what is queued now, not what comes meanwhile

void EvtPlaybackLoad(EvtQueue& playback, const char16_t* path);
void EvtPlaybackStep(EvtContext& context);  // up to the end of a recorded frame
