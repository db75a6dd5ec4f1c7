// The files of the worker pool, and the queue of their requests (ExeIo.h).
#include <atomic>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string>
#include <system_error>

#include "Base/rtl/List.h"
#include "Base/rtl/Log.h"
#include "Host/HostFile.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeIoParts.h"
#include "Platform/ExeThread.h"
#include "Platform/Path.h"

struct ExeIoFile {
    int descriptor;
    std::string path;
    ExeIoCompletionProc completion;
    UserWord user;
    std::atomic<int> references = 1;  // the opener's, and one for each queued request
    std::atomic<int> failure = 0;     // the first write error since the last flush
};

namespace {

struct Request {
    Link<Request> link;
    ExeIoFile* file;
    ExeIoKind kind;
    uint32_t flags;
    ExeIoCompletion done;
};

// The file whose completion callback is running on this thread.
thread_local constinit const ExeIoFile* t_completing = nullptr;

// Never destroyed: the threads may outlive the static objects.
struct Queue {
    std::mutex lock;
    std::condition_variable added;
    std::condition_variable finished;
    List<Request, &Request::link> requests;  // the first one is running
    uint32_t lastKey = 0;
    bool isStopping = false;
    HostThread* thread = nullptr;
};
Queue& s_queue = *new Queue;

constexpr ExeIoDisk kRealDisk = {HostFileRead, HostFileWrite, HostFileFlush, HostFileTruncate};
std::atomic<const ExeIoDisk*> s_disk = &kRealDisk;

// Returns the kExeIo code for an error. The log says "Win32 error" on every system.
int CodeOf(HostError error) {
    switch (error) {
        case kHostOk: return kExeIoNone;
        case kHostNotFound: return kExeIoNotFound;
        case kHostBadPath:
        case kHostBadName: return kExeIoBadPath;
        case kHostDenied:
        case kHostExists: return kExeIoDenied;
        case kHostInUse: return kExeIoShared;
        default: LogPrintf(kLogNotice, "Unexpected Win32 error [%#x]", error); return kExeIoBadPath;
    }
}

int Report(const ExeIoFile& file, const char* operation, int errorNumber) {
    LogPrintf(kLogProblem, "%s %s: %s", operation, file.path.c_str(),
              std::generic_category().message(errorNumber).c_str());
    HostError error = HostErrorFromSystem(errorNumber);
    if (error == kHostDiskFull) ExeIoEndProgram("Disk full!");
    return CodeOf(error);
}

// Reports a failed write, and keeps its error for the result of the next flush.
int ReportLoss(ExeIoFile& file, const char* operation, int errorNumber) {
    int code = Report(file, operation, errorNumber);
    int none = kExeIoNone;
    file.failure.compare_exchange_strong(none, code);  // an earlier error stays
    return code;
}

// Repeats `step` until all bytes are done or it returns 0: a disk may do less than asked for. Returns the errno, or 0.
template <class Step>
int DoAll(size_t size, size_t& done, Step step) {
    while (done < size) {
        int64_t count = step();
        if (count == 0) break;
        if (count > 0)
            done += size_t(count);
        else if (errno != EINTR)
            return errno;
    }
    return 0;
}

int Read(ExeIoFile& file, void* buffer, uint64_t offset, uint32_t size) {
    auto* bytes = static_cast<uint8_t*>(buffer);
    size_t done = 0;
    int error = DoAll(size, done,
                      [&] { return s_disk.load()->read(file.descriptor, bytes + done, size - done, offset + done); });
    std::memset(bytes + done, 0, size - done);
    return error ? Report(file, "Reading", error) : kExeIoNone;
}

int Write(ExeIoFile& file, const void* buffer, uint64_t offset, uint32_t size) {
    auto* bytes = static_cast<const uint8_t*>(buffer);
    size_t done = 0;
    int error = DoAll(size, done,
                      [&] { return s_disk.load()->write(file.descriptor, bytes + done, size - done, offset + done); });
    if (!error && done < size) error = EIO;
    return error ? ReportLoss(file, "Writing", error) : kExeIoNone;
}

// Repeats `step` if a signal interrupts it. Returns the errno, or 0.
template <class Step>
int DoOnce(Step step) {
    while (step() != 0)
        if (errno != EINTR) return errno;
    return 0;
}

void Truncate(ExeIoFile& file, uint64_t size) {
    if (size == kExeIoKeepSize) return;
    int error = DoOnce([&] { return s_disk.load()->truncate(file.descriptor, size); });
    if (error) ReportLoss(file, "Cutting", error);
}

int Flush(ExeIoFile& file, uint64_t truncateTo) {
    Truncate(file, truncateTo);
    int error = DoOnce([&] { return s_disk.load()->flush(file.descriptor); });
    if (error) ReportLoss(file, "Flushing", error);
    return file.failure.exchange(kExeIoNone);
}

void CloseOnDisk(ExeIoFile& file) {
    if (file.descriptor >= 0 && HostFileClose(file.descriptor) != 0) Report(file, "Closing", errno);
    file.descriptor = -1;
}

void Release(ExeIoFile* file) {
    if (--file->references) return;
    CloseOnDisk(*file);
    delete file;
}

void Run(Request& request) {
    ExeIoFile& file = *request.file;
    ExeIoCompletion& done = request.done;
    switch (request.kind) {
        case ExeIoKind::kFlush: done.result = Flush(file, done.offset); break;
        case ExeIoKind::kRead: done.result = Read(file, done.buffer, done.offset, done.size); break;
        case ExeIoKind::kBarrier: break;
        case ExeIoKind::kWrite: done.result = Write(file, done.buffer, done.offset, done.size); break;
    }
    if (!(request.flags & kExeIoNotify)) return;
    t_completing = &file;
    file.completion(&file, request.kind, done, file.user);
    t_completing = nullptr;
}

uint32_t RunQueue(ExeThreadRecord&) {
    t_exeTimerNoWait = true;  // the procedure may be waiting for a request
    std::unique_lock hold(s_queue.lock);
    for (;;) {
        s_queue.added.wait(hold, [] { return !s_queue.requests.IsEmpty() || s_queue.isStopping; });
        Request* request = s_queue.requests.First();
        if (!request) return 0;
        hold.unlock();
        Run(*request);
        Release(request->file);
        hold.lock();
        delete request;  // this also removes it from the queue
        s_queue.finished.notify_all();
    }
}

uint32_t Add(ExeIoFile* file, ExeIoKind kind, uint32_t flags, const ExeIoCompletion& done) {
    EdCheck(file);
    auto* request = new Request{.link = {}, .file = file, .kind = kind, .flags = flags, .done = done};
    ++file->references;
    std::lock_guard hold(s_queue.lock);
    EdCheck(!s_queue.isStopping);
    if (++s_queue.lastKey == 0) ++s_queue.lastKey;  // 0 means no request
    uint32_t key = request->done.key = s_queue.lastKey;
    s_queue.requests.InsertLast(request);
    s_queue.added.notify_one();
    return key;
}

bool IsQueued(uint32_t key) {
    for (const Request* request : s_queue.requests)
        if (request->done.key == key) return true;
    return false;
}

// Returns kHostOk if the file is open, even if only for reading: `readOnlyReason` then says why it can't be written.
HostError Open(const std::string& path, uint32_t flags, int& readOnlyReason, HostFile& file) {
    HostError error = kHostInUse;  // with kExeIoReadOnly, this tells the caller that the file can only be read
    if (!(flags & kExeIoReadOnly)) {
        bool mayCreate = (flags & kExeIoWrite) && !(flags & kExeIoMustExist);
        error = HostFileOpen(path, mayCreate ? HostFileAccess::kCreate : HostFileAccess::kWrite, file);
    }
    readOnlyReason = CodeOf(error);
    if (error && !(flags & kExeIoWrite)) {
        error = HostFileOpen(path, HostFileAccess::kRead, file);
        if (error) readOnlyReason = CodeOf(error);
    }
    return error;
}

}  // namespace

void ExeIoFilesStart() {
    s_queue.isStopping = false;
    s_queue.thread = ThreadCreate(RunQueue, 0, u"W9xWorker");
}

void ExeIoFilesStop() {
    {
        // Waits for the last request and stops the queue under one lock, so that no request is added in between.
        std::unique_lock hold(s_queue.lock);
        s_queue.finished.wait(hold, [] { return s_queue.requests.IsEmpty(); });
        s_queue.isStopping = true;
        s_queue.added.notify_one();
    }
    HostThreadWait(s_queue.thread, kHostNoLimit);
    HostThreadClose(s_queue.thread);
}

ExeIoFile* ExeIoFileOpen(const char16_t* path, ExeIoCompletionProc completion, int& error, uint32_t flags,
                         UserWord fileUser, uint64_t* size, uint64_t* writeTime) {
    EdCheck(path && completion && !((flags & kExeIoWrite) && (flags & kExeIoReadOnly)));
    char16_t full[kPathSize];
    EdCheck(OsPathFull(full, path, kPathSize) && StrCmpIW(full, path) == 0);
    ExeIoEnsureStarted();

    HostFile file;
    std::string hostPath = PathToHost(path);
    if (Open(hostPath, flags, error, file) != kHostOk) return nullptr;
    if (size) *size = file.size;
    if (writeTime) *writeTime = file.writeTime;
    return new ExeIoFile{.descriptor = file.descriptor, .path = hostPath, .completion = completion, .user = fileUser};
}

void ExeIoFileClose(ExeIoFile* file, uint64_t truncateTo) {
    EdCheck(file);
    Truncate(*file, truncateTo);
    // If the callback of the last request closes the file, it is closed on the disk now, so that the callback can open
    // it again. The two references are the opener's and that request's.
    if (file == t_completing && file->references == 2) CloseOnDisk(*file);
    Release(file);
}

uint32_t ExeIoFileRead(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size, uint32_t flags, UserWord user) {
    EdCheck(buffer && size);
    return Add(file, ExeIoKind::kRead, flags, {.user = user, .offset = offset, .buffer = buffer, .size = size});
}

uint32_t ExeIoFileWrite(ExeIoFile* file, const void* buffer, uint64_t offset, uint32_t size, uint32_t flags,
                        UserWord user) {
    EdCheck(buffer && size);
    return Add(file, ExeIoKind::kWrite, flags,
               {.user = user, .offset = offset, .buffer = const_cast<void*>(buffer), .size = size});
}

uint32_t ExeIoFileFlush(ExeIoFile* file, uint32_t flags, uint64_t truncateTo, UserWord user) {
    return Add(file, ExeIoKind::kFlush, flags, {.user = user, .offset = truncateTo});
}

uint32_t ExeIoFileBarrier(ExeIoFile* file, uint32_t flags, UserWord user) {
    return Add(file, ExeIoKind::kBarrier, flags, {.user = user});
}

bool ExeIoFileWait(uint32_t key, uint32_t ms) {
    std::unique_lock hold(s_queue.lock);
    return s_queue.finished.wait_for(hold, std::chrono::milliseconds(ms), [&] { return !IsQueued(key); });
}

bool ExeIoFileReadNow(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size) {
    EdCheck(file && buffer && size);
    return Read(*file, buffer, offset, size) == kExeIoNone;
}

bool ExeIoFileReadCached(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size) {
    EdCheck(file && buffer && size);
    const bool hasRequests = file->references > 1;
    return !hasRequests && s_disk == &kRealDisk &&
           HostFileReadCached(file->descriptor, buffer, size, offset) == int64_t(size);
}

bool ExeIoFileWriteNow(ExeIoFile* file, const void* buffer, uint64_t offset, uint32_t size) {
    EdCheck(file && buffer && size);
    return Write(*file, buffer, offset, size) == kExeIoNone;
}

void ExeIoEndProgram(const char* text) {
    std::fprintf(stderr, "%s\n", text);
    EdShowFatalMessage(text);
    std::_Exit(1);
}

void ExeIoSetDisk(const ExeIoDisk* disk) { s_disk = disk ? disk : &kRealDisk; }
