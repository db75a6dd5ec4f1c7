#include "Net/File/FcArchive.h"

#include <atomic>
#include <unordered_map>

#include "Base/rtl/Lock.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Engine/Event/Evt.h"
#include "Net/File/FcApi.h"
#include "Net/File/FcJob.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeTimer.h"

namespace {

constexpr uint32_t kGroups = 3;
constexpr bool kOnGameThread = true, kOnOtherThread = false;
constexpr uint32_t kMaxHeldBytes = 8 << 20;     // bytes that wait to be stored
constexpr uint32_t kMaxWritingBytes = 8 << 20;  // bytes that are being written to the disk

// After how many failures, and for how long, the game goes on without a file. If an intact file can't be expanded, it
// won't help to fetch it again later.
constexpr FcFailureLimit kDamagedLimit = {3, 20'000}, kUnusableLimit = {2, UINT32_MAX};

// Jobs by group, in the order in which their files were requested.
struct Queue {
    List<FcJob, &FcJob::link> groups[kGroups];

    FcJob* First() const {
        for (uint32_t group = kGroups; group--;)
            if (FcJob* job = groups[group].First()) return job;
        return nullptr;
    }
};

struct Store {
    OsCriticalSection lock;
    ExeFileArchive* archive = nullptr;
    Hash<FcJob, &FcJob::node, &FcJob::fileId> jobs{2048, 65536};
    Queue timerQueue;  // every job begins here
    Queue gameQueue;   // jobs whose next step only the game thread can do
    uint32_t minGroupToUnpack = 0;
    std::atomic<bool> sparesComputer = false;
    uint32_t heldBytes = 0;
    std::unordered_map<uint32_t, FcFailuresOfFile> failures;  // by id, for files that arrived but couldn't be stored

    ExeTimer* timer = nullptr;
    std::atomic<EvtContext*> gameContext = nullptr;  // null once the game thread is about to end
    std::atomic<bool> isStoring = false;             // only one thread stores files at a time
};
Store& s_store = *new Store;

void WakeTimer() { ExeTimerSetDelay(s_store.timer, 0); }

// Takes a job even out of the game queue. The timer thread then passes it on to the game thread again.
void SetGroup(FcJob& job, uint32_t group) {
    job.group = group;
    s_store.timerQueue.groups[group].InsertLast(&job);
}

// Moves a job to a higher group, together with the jobs of the files that it depends on.
void Raise(const FcJob& job, uint32_t group) {
    Array<FcVersion> files = {job};
    FcDepExpand(files);
    for (FcVersion file : files) {
        FcJob* needed = s_store.jobs.Find(file.fileId);
        if (needed && needed->group < group) SetGroup(*needed, group);
    }
    WakeTimer();
}

void SetHeld(FcJob& job, uint32_t bytes) {
    s_store.heldBytes = s_store.heldBytes - job.heldBytes + bytes;
    job.heldBytes = bytes;
}

void DeleteJob(FcJob* job) {
    SetHeld(*job, 0);
    delete job;
}

// Goes on without a file, or with its older version if there is one.
void GiveUp(FcJob* job) {
    LogPrintf(kLogProblem, "File %#x:%#x can't be used: the game goes on without it", job->fileId, job->baseId);
    FcVersionReplaceByOld(s_store.archive, *job);
    DeleteJob(job);
}

enum class Pass {
    kIdle,    // nothing can be stored for now
    kStored,  // the job is over, also if the file was given up or parked
    kWaits,   // a job is under way: call RunPass again soon
};

// Runs the first job, until it is stored or must wait.
Pass RunPass(Queue& queue, bool isGameThread) {
    OsLockGuard hold(s_store.lock);
    while (FcJob* job = queue.First()) {
        if (job->group < s_store.minGroupToUnpack || !job->hasArrived) return Pass::kIdle;
        FcJobTerms terms = {isGameThread, s_store.sparesComputer};
        hold.Leave();
        if (!isGameThread) ExeFileWaitIo(kMaxWritingBytes);  // the game must not stand still for the disk
        FcJobResult result = FcJobRun(*job, s_store.archive, terms);
        hold.Enter();
        switch (result) {
            case FcJobResult::kStored:
                s_store.failures.erase(job->fileId);
                DeleteJob(job);
                return Pass::kStored;
            case FcJobResult::kWaits: return Pass::kWaits;
            case FcJobResult::kTooHeavy: return Pass::kIdle;
            case FcJobResult::kGameThread:
                if (s_store.gameContext) {
                    s_store.gameQueue.groups[job->group].InsertLast(job);
                    break;
                }
                FcJobParkBytes(*job, s_store.archive);  // for the next run, because the game thread is about to end
                DeleteJob(job);
                return Pass::kStored;
            case FcJobResult::kDamaged:
            case FcJobResult::kUnusable: {
                const FcFailureLimit& limit = result == FcJobResult::kDamaged ? kDamagedLimit : kUnusableLimit;
                if (s_store.failures[job->fileId].Add(limit, ExeTimeMs())) {
                    GiveUp(job);
                    return Pass::kStored;
                }
                FcVersion version = *job;
                FcJobReset(*job, s_store.archive);
                SetHeld(*job, 0);
                // If the job stayed in the game queue, OnQuit would delete it, though its file is still to arrive.
                if (isGameThread) s_store.timerQueue.groups[job->group].InsertLast(job);
                hold.Leave();
                FcFetchAgain(version);
                return Pass::kIdle;
            }
        }
    }
    return Pass::kIdle;
}

int32_t OnTimer(UserWord) {
    if (s_store.isStoring.exchange(true)) return 1;  // the game thread is storing a file: try again in 1 ms
    Pass pass = RunPass(s_store.timerQueue, kOnOtherThread);
    FcContinueRequests(pass == Pass::kStored);
    s_store.isStoring = false;
    if (pass != Pass::kIdle) return s_store.sparesComputer ? 1 : 0;  // the pause in ms
    // While the disk is busy, FcContinueRequests requests nothing. So call it again soon.
    return ExeFileGetBytesUnderway() > kMaxWritingBytes ? 10 : kExeTimerNever;
}

// Ends the jobs at the end of the program: those that are half expanded are finished, the others wait for the next run.
void Finish(Queue& queue, bool isGameThread) {
    while (s_store.isStoring.exchange(true)) ExeSleep(1);
    OsLockGuard hold(s_store.lock);
    while (FcJob* job = queue.First()) {
        hold.Leave();
        if (job->expansion) {
            FcJobResult result;
            do result = FcJobRun(*job, s_store.archive, {.isGameThread = isGameThread, .sparesComputer = false});
            while (result == FcJobResult::kWaits);
        } else {
            FcJobParkBytes(*job, s_store.archive);
        }
        hold.Enter();
        DeleteJob(job);
    }
    s_store.isStoring = false;
}

void OnQuit(const EvtInfo&, const void*) {
    EvtHandlerRemove(EvtType::kQuit, OnQuit);
    Finish(s_store.gameQueue, kOnGameThread);
    s_store.gameContext = nullptr;
}

}  // namespace

void FcArchiveStart(ExeFileArchive* archive, PropContext* timerContext) {
    s_store.archive = archive;
    s_store.gameContext = EvtGetContext();
    EvtHandlerAdd(EvtType::kQuit, OnQuit);
    ExeTimerCreate(s_store.timer, OnTimer, 0, 0, timerContext);
}

void FcArchiveStop() {
    EdCheck(!s_store.gameContext);
    ExeTimerDestroy(s_store.timer, kExeTimerWait);
    Finish(s_store.timerQueue, kOnOtherThread);
    Finish(s_store.gameQueue, kOnOtherThread);  // jobs that the timer thread added at the end of OnQuit
    s_store.archive = nullptr;
    s_store.minGroupToUnpack = 0;
    s_store.sparesComputer = false;
    s_store.failures.clear();
}

FcFileState FcArchiveCheckFile(uint32_t group, FcVersion version, uint32_t& olderId) {
    olderId = 0;
    if (!FcVersionHasServedIds(version)) {
        LogPrintfOnce(kLogProblem, __FILE__, __LINE__, "No server may give us file %#x:%#x", version.fileId,
                      version.baseId);
        return FcFileState::kStored;
    }
    OsLockGuard hold(s_store.lock);
    if (const auto failures = s_store.failures.find(version.fileId);
        failures != s_store.failures.end() && failures->second.HasGivenUp(ExeTimeMs()))
        return FcFileState::kStored;
    FcJob* job = s_store.jobs.Find(version.fileId);
    if (!job) {
        if (FcVersionIsCurrent(s_store.archive, version)) return FcFileState::kStored;
        job = new FcJob(version, group, FcVersionSetOldAside(s_store.archive, version));
        job->hasArrived = job->isParked = FcJobHasParkedBytes(s_store.archive, version.fileId);
        s_store.jobs.Insert(job);
        SetGroup(*job, group);
        if (job->hasArrived) WakeTimer();
    } else if (job->group < group) {
        Raise(*job, group);
    }
    olderId = job->olderId;
    return job->hasArrived ? FcFileState::kArrived : FcFileState::kMissing;
}

bool FcArchiveFileHasFailed(FcVersion version) {
    OsLockGuard hold(s_store.lock);
    const auto failures = s_store.failures.find(version.fileId);
    return failures != s_store.failures.end() && failures->second.MayRecover() &&
           !ExeFileArchiveHasStream(s_store.archive, version.baseId, 0);
}

void FcArchiveStopExpecting(uint32_t fileId) {
    OsLockGuard hold(s_store.lock);
    FcJob* job = s_store.jobs.Find(fileId);
    if (job && !job->hasArrived) DeleteJob(job);
}

void FcArchiveDataArrived(FcDownload&& download, uint32_t olderId) {
    OsLockGuard hold(s_store.lock);
    FcJob* job = s_store.jobs.Find(download.fileId);
    EdCheck(job && !job->hasArrived);
    job->download = std::move(download);
    job->olderId = olderId;
    job->hasArrived = true;
    if (job->group < s_store.minGroupToUnpack)
        FcJobParkBytes(*job, s_store.archive);
    else
        SetHeld(*job, job->download.data.Count());
    WakeTimer();
}

bool FcArchiveIsOverloaded() {
    if (ExeFileGetBytesUnderway() > kMaxWritingBytes) return true;
    OsLockGuard hold(s_store.lock);
    FcJob* first = s_store.timerQueue.First();
    // Many bytes in memory are only a reason to wait if the first file can be stored now. If it hasn't arrived, it may
    // still have to be requested, and the others can't be stored before it.
    return s_store.heldBytes > kMaxHeldBytes && first && first->hasArrived && first->group >= s_store.minGroupToUnpack;
}

void FcArchiveSetThreshold(uint32_t minGroupToUnpack, bool sparesComputer) {
    OsLockGuard hold(s_store.lock);
    if (!s_store.archive) return;
    s_store.minGroupToUnpack = minGroupToUnpack;
    s_store.sparesComputer = sparesComputer;
    WakeTimer();
}

void FcArchiveDemoteAll() {
    OsLockGuard hold(s_store.lock);
    for (Queue* queue : {&s_store.timerQueue, &s_store.gameQueue}) {
        Queue demoted;  // takes all jobs first: in `queue`, First would find the demoted ones again
        while (FcJob* job = queue->First()) {
            job->group = 0;
            demoted.groups[0].InsertLast(job);
        }
        while (FcJob* job = demoted.First()) queue->groups[0].InsertLast(job);
    }
}

void FcArchiveCleanup() { FcVersionsSetOutdatedAside(s_store.archive); }

bool FcArchiveStoreOnGameThread() {
    if (!s_store.gameContext) return false;
    EdCheck(EvtGetContext() == s_store.gameContext);
    if (s_store.isStoring.exchange(true)) return false;
    Pass pass = RunPass(s_store.gameQueue, kOnGameThread);
    FcContinueRequests(pass == Pass::kStored);
    s_store.isStoring = false;
    return pass == Pass::kStored;
}
