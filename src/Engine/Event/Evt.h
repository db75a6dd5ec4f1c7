// The event system. All work of the game runs inside an event context, step by step, always on the same thread: window
// input, then every event queued so far, then the frame. Other threads hand data to the game with EvtPost, and in no
// other way.
#pragma once

#include <initializer_list>

#include "Base/rtl/Types.h"

struct EvtContext;
struct HandleRec;

enum class EvtType : uint32_t {
    kActivate = 0,  // EvtNumber: the program has the focus
    kElapsed = 1,   // EvtNumber: ms; once a step
    kFrame = 2,     // EvtNumber: ms; once a step, when the queue is empty
    kCharacter = 3,
    kStart = 4,    // EvtStart; a context's first event
    kCapture = 5,  // EvtNumber: 0 a button looks around from now on, 1 no more
    kQuit = 6,
    kFrameMismatch = 7,  // EvtFrameMismatch; a replay went another way than its recording
    kDeviceFailed = 8,   // the graphics device must start again
    kDeviceReset = 9,    // it did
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
    kRequestDone = 35,  // this and the last one never reach handlers: recordings need them
    kFrameCheck = 36,
};

enum EvtMask : uint32_t { kEvtReplayed = 1, kEvtLive = 2 };

// The sums that a frame leaves behind; a replay compares them. Frame handlers add to them.
struct EvtFrameResult {
    uint32_t checkA;
    uint32_t checkB;
    bool operator==(const EvtFrameResult&) const = default;
};

struct EvtInfo {
    uint32_t mask;
    EvtType type;
    uint32_t size;           // of the data
    bool* stop;              // set it to keep handlers of lower priority from running
    EvtFrameResult* result;  // frame events only
};
using EvtHandler = void (*)(const EvtInfo& info, const void* data);

// What events carry. The input events' records are in EvtInput.h.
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
    const void* Data() const { return this + 1; }  // aligned for any record

    uint32_t id;
    uint32_t tag;
    uint32_t size;
};
struct EvtFrameMismatch {
    EvtFrameResult recorded;
    EvtFrameResult current;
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

// The program's life. The start handler runs on the game thread with a copy of the data.
void EvtRegister();  // its context slot; once, before the first context
void EvtRunMain(EvtHandler start, EvtPiece data = {}, const char16_t* recordPath = nullptr);
void EvtRunPlayback(EvtHandler start, const char16_t* path);
void EvtQuit();
void EvtQuitContext();
void EvtSetFrameRate(uint32_t framesPerSecond);  // 0: as fast as it goes
void EvtGrAttach(HandleRec* device);             // keeps the graphics device until the game's context ends

// On the calling thread's context.
EvtContext* EvtGetContext();  // null: a thread that has a context for other things
bool EvtIsPlayback();
void EvtSetMapId(uint32_t id);                                               // for crash reports
void EvtHandlerAdd(EvtType type, EvtHandler handler, int32_t priority = 0);  // the highest runs first
void EvtHandlerRemove(EvtType type, EvtHandler handler);
void EvtTimerAdd(EvtHandler procedure, UserWord user, float seconds);  // fires once
void EvtTimerRemove(EvtHandler procedure, UserWord user);

// From any thread. The bytes arrive as an event of type kMessage; false: the context is quitting.
bool EvtPost(EvtContext* context, uint32_t tag, uint32_t id, const void* data, uint32_t size);
bool EvtPostEx(EvtContext* context, uint32_t tag, uint32_t id, std::initializer_list<EvtPiece> pieces);
void EvtSignalRequest(EvtContext* context, uint32_t requestId);  // a file request is done: a replay waits for it
