#include "Engine/Sound/SndThread.h"

#include <condition_variable>

#include "Engine/Sound/Mp3/Mp3Api.h"
#include "Engine/Sound/SndPlugin.h"
#include "Platform/ExeThread.h"

struct SndTaskHandle : HandleObject {
    ~SndTaskHandle() override {
        if (!task) return;
        task->owner = nullptr;
        task->isCancelled = true;
    }
    SndTask* task;  // null once the task is destroyed
    std::function<void()> onDestroyed;
};

namespace {

constexpr uint32_t kKey = HandleKey("sdec");
constexpr uint32_t kReclaimInterval = 166;  // in ms: six times a second

using TaskList = List<SndTask, &SndTask::link>;

struct Worker {
    HostThread* thread = nullptr;
    uint32_t lastReclaim = SndTimeOfUpdate();
    std::mutex stepping;  // only one thread at a time steps the tasks

    std::mutex lock;  // guards the members below; never held while a task runs
    std::condition_variable wake;
    bool isWoken = false, isRunning = true;
    TaskList tasks, finished;
};
Worker* s_worker;

uint32_t SndThreadProc(ExeThreadRecord&) {
    Worker& worker = *s_worker;
    // Before the first task arrives, there is no limit to the wait.
    for (uint32_t delay = kHostNoLimit; !SndDevice().IsFailed(); delay = SndThreadStepTasks()) {
        std::unique_lock hold(worker.lock);
        worker.wake.wait_for(hold, std::chrono::milliseconds(delay), [&] { return worker.isWoken; });
        worker.isWoken = false;
        if (!worker.isRunning) break;
    }
    return 0;
}

template <class Change>
void ChangeAndWake(Change change) {
    std::lock_guard hold(s_worker->lock);
    change();
    s_worker->isWoken = true;
    s_worker->wake.notify_one();
}

void DestroyAll(TaskList& tasks) {
    while (SndTask* task = tasks.First()) delete task;
}

}  // namespace

SndTask::~SndTask() {
    if (!owner) return;
    owner->task = nullptr;
    if (owner->onDestroyed) owner->onDestroyed();
}

bool SndThreadStart() {
    Mp3InitTables();
    SndPluginLoad();
    s_worker = new Worker;
    s_worker->thread = ThreadCreate(SndThreadProc, 0, u"DsDecodeThread");
    return s_worker->thread != nullptr;
}

void SndThreadStop() {
    if (!s_worker) return;
    if (s_worker->thread) {
        ChangeAndWake([] { s_worker->isRunning = false; });
        HostThreadWait(s_worker->thread, kHostNoLimit);
        HostThreadClose(s_worker->thread);
    }
    DestroyAll(s_worker->tasks);
    DestroyAll(s_worker->finished);
    delete std::exchange(s_worker, nullptr);
    SndPluginUnload();
}

// Only this function removes tasks from the list, so the current task stays there while the lock is released.
uint32_t SndThreadStepTasks() {
    Worker& worker = *s_worker;
    std::lock_guard alone(worker.stepping);
    std::unique_lock hold(worker.lock);
    uint32_t delay = kHostNoLimit;
    for (SndTask *task = worker.tasks.First(), *next; task; task = next) {
        hold.unlock();
        const bool goesOn = !task->isCancelled && task->Step();
        hold.lock();
        next = worker.tasks.Next(task);
        if (goesOn)
            delay = std::min(delay, task->NextDelay());
        else
            worker.finished.InsertLast(task);
    }
    return delay;
}

void SndThreadReclaim() {
    if (SndTimeOfUpdate() - s_worker->lastReclaim < kReclaimInterval) return;
    s_worker->lastReclaim = SndTimeOfUpdate();
    TaskList unwanted;
    {
        std::lock_guard hold(s_worker->lock);
        for (SndTask* task : s_worker->finished)
            if (!task->owner || task->isCancelled) unwanted.InsertLast(task);
    }
    DestroyAll(unwanted);
}

void SndThreadAddTask(std::unique_ptr<SndTask> task) {
    ChangeAndWake([&] { s_worker->tasks.InsertLast(task.release()); });
}

HDecodeTask SndThreadAddTaskWithHandle(std::unique_ptr<SndTask> task) {
    SndTaskHandle* owner = task->owner = new SndTaskHandle;
    owner->task = task.get();
    SndThreadAddTask(std::move(task));
    return HandleCreate<HDecodeTask>(owner, "HDecodeTask", kKey);
}

std::optional<SndDecoded> SndDecodeTaskPoll(Owned<HDecodeTask>& handle) {
    const SndTask* task = HandleGet<SndTaskHandle>(handle, kKey)->task;
    if (task && !task->hasResult) return {};
    SndDecoded decoded;
    if (task && task->result.voice)
        decoded = {SndShareVoice(task->result.voice), task->result.bytes, task->result.format};
    if (!decoded.voice || !task->isStream) handle.Reset();
    return decoded;
}

void SndDecodeTaskSetCallback(HDecodeTask handle, std::function<void()> onDestroyed) {
    SndTaskHandle& owner = *HandleGet<SndTaskHandle>(handle, kKey);
    if (!owner.task) return onDestroyed();
    owner.onDestroyed = std::move(onDestroyed);
    owner.task->isCancelled = true;
}
