// Timers of frames (FrApi.h).
#include <cmath>

#include "Base/rtl/Pool.h"
#include "Engine/Frame/FrIntern.h"

namespace {

Pool<FrTimerNode> s_pool;
using TimedFrames = List<FrameRecord, &FrameRecord::timedFrames>;
TimedFrames s_frames;
uint32_t s_tick = 0;

// Finds a timer that this tick hasn't reached yet. Timers that are set during a tick wait for the next one.
FrTimerNode* FindNext(const FrameRecord& frame) {
    for (FrTimerNode* timer : frame.timers)
        if (timer->lastTick != s_tick) return timer;
    return nullptr;
}

void Tick(FrameRecord& frame, float seconds) {
    const HFrame handle = frame.handle;
    while (FrTimerNode* timer = FindNext(frame)) {
        timer->lastTick = s_tick;
        timer->elapsed += seconds;
        if (timer->elapsed < timer->seconds) continue;
        const FrTimer data = {timer->id, timer->elapsed};
        s_pool.Free(timer);
        IFrameMsgSend(frame, kFrTimer, &data);
        if (!FrameIsValid(handle)) return;
    }
    if (frame.timers.IsEmpty()) frame.timedFrames.Unlink();
}

}  // namespace

void IFrameTimerTick(float seconds) {
    ++s_tick;
    TimedFrames waiting;  // a separate list, because timers may add and remove frames
    waiting.Splice(s_frames.First(), s_frames.Last());
    while (FrameRecord* frame = waiting.First()) {
        s_frames.InsertLast(frame);
        Tick(*frame, seconds);
    }
}

void IFrameTimerRelease(FrameRecord& frame) {
    while (FrTimerNode* timer = frame.timers.First()) s_pool.Free(timer);
}

void FrameSetTimer(HFrame frame, uint32_t id, float seconds) {
    EdCheck(seconds >= 0 && std::isfinite(seconds));
    FrameRecord& record = IFrameGetRecord(frame);
    record.timers.InsertFirst(s_pool.Alloc(id, seconds, s_tick));
    // If the frame still waits for the current tick, this takes it off the waiting list, so its timers miss the tick.
    s_frames.InsertFirst(&record);
}

void FrameKillTimer(HFrame frame, uint32_t id) {
    for (FrTimerNode* timer : IFrameGetRecord(frame).timers)
        if (timer->id == id) s_pool.Free(timer);
}

void FrameKillAllTimers(HFrame frame) { IFrameTimerRelease(IFrameGetRecord(frame)); }
