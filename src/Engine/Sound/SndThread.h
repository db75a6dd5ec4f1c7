// The decode thread: it decodes files, keeps the buffers of streams full and fades out voices that were stopped. Tasks
// are made and destroyed on the game thread, and only stepped on this one.
#pragma once

#include <functional>

#include "Base/rtl/List.h"
#include "Engine/Sound/SndFilter.h"
#include "Engine/Sound/SndMain.h"

bool SndThreadStart();
void SndThreadStop();  // also destroys every task
void SndThreadReclaim();
uint32_t SndThreadStepTasks();  // each of them once. Gives the ms until one wants its next step

// Closing the handle calls the task off.
struct HDecodeTaskRec : HandleRec {};
using HDecodeTask = HDecodeTaskRec*;

// With kSndStreamed the voice is a ring that the task keeps filling; else it holds the whole file.
HDecodeTask SndDecodeTaskCreate(SndFileRef file, uint32_t flags, std::shared_ptr<SndLevelFilter> filter = nullptr);
HDecodeTask SndPluginTaskCreate(uint32_t play);
void SndFadeTaskCreate(SndVoiceRef voice, uint32_t ms, int32_t fromMb);
uint32_t SndCountDecodeTasks();  // of files

struct SndDecoded {
    SndVoiceRef voice;  // null: it failed
    uint32_t bytes = 0;
    SndFormat format = {};
};
// Nothing while it has no result. With one the handle is closed, unless a stream goes on.
std::optional<SndDecoded> SndDecodeTaskPoll(Owned<HDecodeTask>& task);
// Calls the task off, and tells on the game thread when it is gone. Closing the handle takes the callback back.
void SndDecodeTaskSetCallback(HDecodeTask task, std::function<void()> onGone);

// Before its MP3 data a file may tell how many values the encoder has added at either end: "AMP" and two counts.
struct SndTrim {
    uint32_t start = 0, end = 0;
};
SndTrim SndTakeTrimHeader(ByteCursor& file);

// For the kinds of tasks.
class SndTask {
public:
    virtual ~SndTask();
    virtual bool Step() = 0;  // false: it has finished
    virtual uint32_t NextDelay() const = 0;

    Link<SndTask> link;
    struct SndTaskHandle* owner = nullptr;  // for the game thread alone
    std::atomic<bool> isCalledOff = false;
    SndDecoded result;
    std::atomic<bool> isDone = false;  // set once the result is whole; from then on that is only read
    bool isStream = false;
};
void SndThreadAddTask(std::unique_ptr<SndTask> task);
HDecodeTask SndThreadAddOwnedTask(std::unique_ptr<SndTask> task);
