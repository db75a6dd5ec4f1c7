// The decode thread: it decodes files, keeps the buffers of streams full, and fades out voices that were stopped. Tasks
// are created and destroyed on the game thread; the decode thread only calls their Step().
#pragma once

#include <functional>

#include "Base/rtl/List.h"
#include "Engine/Sound/SndFilter.h"
#include "Engine/Sound/SndMain.h"

bool SndThreadStart();
void SndThreadStop();           // also destroys every task
void SndThreadReclaim();        // destroys finished tasks that nobody needs any more
uint32_t SndThreadStepTasks();  // steps each task once; returns the ms until the next step is due

// Closing the handle cancels the task.
struct HDecodeTaskRec : HandleRec {};
using HDecodeTask = HDecodeTaskRec*;

// With kSndStreamed, the voice is a ring buffer that the task keeps filling. Otherwise it holds the whole file.
HDecodeTask SndDecodeTaskCreate(SndFileRef file, uint32_t flags, std::shared_ptr<SndLevelFilter> meter = nullptr);
HDecodeTask SndPluginTaskCreate(uint32_t play);  // `play` is a result of SndPluginStart
void SndFadeTaskCreate(SndVoiceRef voice, uint32_t ms, int32_t fromMb);
uint32_t SndCountDecodeTasks();  // tasks that decode a file

struct SndDecoded {
    SndVoiceRef voice;  // null: decoding failed
    uint32_t bytes = 0;
    SndFormat format = {};
};
// Returns nothing until the task has a result. Then also closes the handle, unless the task is a stream that goes on.
std::optional<SndDecoded> SndDecodeTaskPoll(Owned<HDecodeTask>& task);
// Cancels the task, and calls `onDestroyed` on the game thread when the task is destroyed. Closing the handle before
// that prevents the call.
void SndDecodeTaskSetCallback(HDecodeTask task, std::function<void()> onDestroyed);

// A file may begin with a header: "AMP", and how many sample values the encoder has added at the start and at the end.
struct SndTrim {
    uint32_t start = 0, end = 0;
};
// Removes the header from `file`, and returns the two numbers in it. Without a header, both are 0.
SndTrim SndTakeTrimHeader(ByteCursor& file);

// The base class of all tasks.
class SndTask {
public:
    virtual ~SndTask();
    virtual bool Step() = 0;                 // false: the task has finished
    virtual uint32_t NextDelay() const = 0;  // ms until the next step

    Link<SndTask> link;
    struct SndTaskHandle* owner = nullptr;  // only for the game thread
    std::atomic<bool> isCancelled = false;
    SndDecoded result;
    std::atomic<bool> hasResult = false;  // set once `result` is complete; it doesn't change after that
    bool isStream = false;
};
void SndThreadAddTask(std::unique_ptr<SndTask> task);
HDecodeTask SndThreadAddTaskWithHandle(std::unique_ptr<SndTask> task);
