// The event system. All work of the game runs inside an event context, step by step, always on the same thread: first
// the window's input, then every event queued so far, then the frame. Other threads can hand data to the game only with
// EvtPost.
#pragma once

#include <initializer_list>

#include "Base/rtl/Types.h"

struct EvtContext;
struct HandleRec;

// Names such as EvtNumber are the types of the events' data. The numbers are stored in recordings; 19 and 33 are
// retired.
enum class EvtType : uint32_t {
    kActivate = 0,  // EvtNumber: 1 just before kFocusGained, 0 just before kFocusLost
    kElapsed = 1,   // EvtNumber: ms since the last step; once per step, before the queued events
    kFrame = 2,     // EvtNumber: ms since the last step; once per step, after the queued events
    kCharacter = 3,
    kStart = 4,    // EvtStart; a context's first event
    kCapture = 5,  // EvtNumber: 0 when mouse look starts, 1 when it ends
    kQuit = 6,
    kReplayMismatch = 7,  // EvtReplayMismatch; a frame of a replay differs from the recorded one
    kDeviceFailed = 8,    // the graphics device must be reset
    kDeviceReset = 9,     // the graphics device was reset
    kCandidatesChanged = 10,
    kCandidatesClosed = 11,
    kCandidatesOpened = 12,
    kImeCharacter = 13,
    kImeState = 14,
    kReadingChanged = 15,
    kReadingClosed = 16,
    kImeSelection = 17,
    kComposition = 18,
    kKeyDown = 20,
    kKeyUp = 21,
    kFocusLost = 22,
    kMouseLook = 23,
    kMouseDown = 24,
    kMouseLeave = 25,
    kMouseMove = 26,
    kMouseUp = 27,
    kMouseWheel = 28,
    kWindowMoved = 29,
    kMessage = 30,  // EvtMessage
    kFocusGained = 31,
    kWindowSize = 32,
    kTimer = 34,        // EvtTimerData; only timer procedures see it
    kRequestDone = 35,  // kRequestDone and kFrameCheck are for recordings only, and never reach handlers
    kFrameCheck = 36,
};

// kEvtReplayed: the event comes from a recording. kEvtLive: the event was first queued in a normal session, not during
// a replay.
enum EvtOrigin : uint32_t { kEvtReplayed = 1, kEvtLive = 2 };

// Two checksums of a frame. Frame handlers choose what they add to each, and a replay compares them with the recorded
// ones.
struct EvtFrameChecksums {
    uint32_t checkA;
    uint32_t checkB;
    bool operator==(const EvtFrameChecksums&) const = default;
};

struct EvtInfo {
    uint32_t origin;  // EvtOrigin
    EvtType type;
    uint32_t size;                 // the size of the data, in bytes
    bool* stop;                    // set `*stop` to skip the handlers of lower priority
    EvtFrameChecksums* checksums;  // kFrame: its handlers add to these checksums; null for other events
};
using EvtHandler = void (*)(const EvtInfo& info, const void* data);

// The data of events. For input events, see EvtInput.h.
struct EvtNumber {
    uint32_t value;
};
#pragma pack(push, 4)
struct EvtStart {
    const void* Data() const { return this + 1; }

    uint64_t fileTime;
    uint32_t startMs;
    uint32_t size;
};
#pragma pack(pop)
struct EvtMessage {
    const void* Data() const { return this + 1; }  // aligned for any type of record

    uint32_t id;
    uint32_t tag;  // the id of the network connection that the message is about; 0: none
    uint32_t size;
};
struct EvtReplayMismatch {
    EvtFrameChecksums recorded;
    EvtFrameChecksums current;
};
struct EvtTimerData {
    UserWord user;
    float elapsedSeconds;
    uint64_t elapsedMs;
};

struct EvtPiece {
    const void* data;
    uint32_t size;
};

// Starting and quitting. `start` runs on the game thread, and gets a copy of `data`.
void EvtRegister();  // call this once, before the first context is created
void EvtRunMain(EvtHandler start, EvtPiece data = {}, const char16_t* recordPath = nullptr);
void EvtRunPlayback(EvtHandler start, const char16_t* path);
void EvtQuit();         // ends the program; ignored during a replay
void EvtQuitContext();  // ends the thread's context after the events queued so far, and then the program
void EvtSetFrameRate(uint32_t framesPerSecond);  // 0: no limit
void EvtGrAttach(HandleRec* device);             // keeps the graphics device open until the game's context ends

// These act on the calling thread's context.
EvtContext* EvtGetContext();  // null: the thread's PropContext has no event context
bool EvtIsPlayback();
void EvtSetMapId(uint32_t id);                                               // crash reports name this map
void EvtHandlerAdd(EvtType type, EvtHandler handler, int32_t priority = 0);  // the highest priority runs first
void EvtHandlerRemove(EvtType type, EvtHandler handler);
void EvtTimerAdd(EvtHandler procedure, UserWord user, float seconds);  // fires once
void EvtTimerRemove(EvtHandler procedure, UserWord user);

// Any thread may call these. EvtPost and EvtPostEx send the bytes as an event of type kMessage. They return false if
// the context is quitting.
bool EvtPost(EvtContext* context, uint32_t tag, uint32_t id, const void* data, uint32_t size);
bool EvtPostEx(EvtContext* context, uint32_t tag, uint32_t id, std::initializer_list<EvtPiece> pieces);
// Reports a finished file request. A replay waits for it.
void EvtSignalRequest(EvtContext* context, uint32_t requestId);
