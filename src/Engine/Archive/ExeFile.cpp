#include "Engine/Archive/ExeFile.h"

#include "Base/rtl/Crc.h"
#include "Base/rtl/Str.h"
#include "Engine/Archive/ExeFileEntry.h"

constinit OsCriticalSection g_exeFileLock;

namespace {

using Files = Hash<ExeFileEntry, &ExeFileEntry::node, &ExeFileEntry::path>;
Files& s_files = *new Files;
uint32_t s_bytesUnderway = 0;
uint32_t s_ioLimit = 0;

// Contents up to this size are read directly if the system has them in memory. That is faster than asking the thread
// that reads files.
constexpr uint32_t kSmall = 64 << 10;

// What a request adds to s_bytesUnderway. Even a flush, which has no data, adds 1. So the sum is 0 only when no request
// is underway.
uint32_t Cost(uint32_t size) { return std::max(size, 1u); }

void Check(ExeFileBuffer& buffer) {
    if (buffer.expectedCheck && buffer.expectedCheck != CrcCompute(0, buffer.Data(), buffer.length))
        buffer.EmptyAndFail();
}

struct Request {
    ExeFileRef<ExeFileEntry> entry;
    ExeFileRef<ExeFileBuffer> buffer;
};

void OnIoComplete(ExeIoFile*, ExeIoKind kind, const ExeIoCompletion& done, UserWord&) {
    auto* request = reinterpret_cast<Request*>(done.user);
    ExeFileBuffer* buffer = request->buffer.Get();
    if (kind == ExeIoKind::kRead) Check(*buffer);

    OsLockGuard hold(g_exeFileLock);
    std::unique_ptr<Request> ended(request);  // on return, closes the file if nobody else uses it
    s_bytesUnderway -= Cost(done.size);
    if (kind == ExeIoKind::kRead) buffer->readKey = 0;
    if (kind == ExeIoKind::kFlush) request->entry->OnFlushed(done.key, done.result);
}

void WaitIo(OsLockGuard& hold, uint32_t bytes) {
    for (uint32_t pauseMs = 0; s_bytesUnderway >= bytes; pauseMs = 1) {  // the first round doesn't sleep
        hold.Leave();
        ExeSleep(pauseMs);
        hold.Enter();
    }
}

}  // namespace

ExeFileEntry::ExeFileEntry(const char16_t* path, ExeIoFile* file, uint64_t size, int readOnlyReason)
    : path(StrDupW(path)), file(file), openSize(size), readOnlyReason(readOnlyReason) {
    s_files.Insert(this);
}

ExeFileEntry::~ExeFileEntry() {
    ExeIoFileClose(file, truncateTo);
    MemFree(const_cast<char16_t*>(path));
}

void ExeFileEntry::StartReading(ExeFileRef<ExeFileBuffer> buffer, uint64_t offset) {
    uint32_t size = buffer->length;
    if (size == 0) return;
    if (size <= kSmall && ExeIoFileReadCached(file, buffer->Data(), offset, size)) return Check(*buffer);
    s_bytesUnderway += Cost(size);
    auto user = UserWord(new Request{this, buffer});
    buffer->readKey = ExeIoFileRead(file, buffer->Data(), offset, size, kExeIoNotify, user);
}

void ExeFileEntry::QueueWrite(ExeFileRef<ExeFileBuffer> buffer, uint64_t offset, uint32_t first, uint32_t count) {
    s_bytesUnderway += Cost(count);
    uint8_t* data = buffer->Data() + first;
    ExeIoFileWrite(file, data, offset, count, kExeIoNotify, UserWord(new Request{this, std::move(buffer)}));
}

uint32_t ExeFileEntry::QueueFlush(uint64_t truncateTo) {
    s_bytesUnderway += Cost(0);
    return ExeIoFileFlush(file, kExeIoNotify, truncateTo, UserWord(new Request{this, {}}));
}

ExeFileEntry* ExeFileFindOpened(const char16_t* path) { return s_files.Find(path); }

ExeIoFile* ExeFileOpenOnDisk(const char16_t* path, uint32_t flags, uint64_t& size, int& readOnlyReason) {
    uint32_t how = 0;  // writable if possible
    if (flags & kFileWrite)
        how = kExeIoWrite;
    else if (flags & kFileReadOnly)
        how = kExeIoReadOnly;
    return ExeIoFileOpen(path, OnIoComplete, readOnlyReason, how, 0, &size);
}

const void* ExeFileHandData(const ExeFileRef<ExeFileBuffer>& buffer, uint32_t& size) {
    ++buffer->references;
    size = buffer->length;
    return buffer->Data();
}

void ExeFileWaitForIoLimit(OsLockGuard& hold) {
    if (s_ioLimit) WaitIo(hold, s_ioLimit);
}

void ExeFileWaitForContents(OsLockGuard& hold, const ExeFileBuffer& buffer) {
    while (uint32_t key = buffer.readKey) {
        hold.Leave();
        ExeIoFileWait(key, kExeNoLimit);
        hold.Enter();
    }
}

void ExeFileSetIoLimit(uint32_t bytes) {
    OsLockGuard hold(g_exeFileLock);
    s_ioLimit = bytes;
}

void ExeFileWaitIo(uint32_t bytes) {
    EdCheck(bytes > 0);
    OsLockGuard hold(g_exeFileLock);
    WaitIo(hold, bytes);
}

uint32_t ExeFileGetBytesUnderway() {
    OsLockGuard hold(g_exeFileLock);
    return s_bytesUnderway;
}

void ExeFileReleaseData(const void* data) {
    ExeFileBuffer* buffer = ExeFileBuffer::Of(data);
    if (--buffer->references == 0) delete buffer;
}
