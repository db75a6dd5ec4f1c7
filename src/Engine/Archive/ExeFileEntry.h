// The common part of the file layer's open files. Hold g_exeFileLock for all of this.
#pragma once

#include "Base/rtl/Hash.h"
#include "Base/rtl/Lock.h"
#include "Engine/Archive/ExeFileBuffer.h"
#include "Engine/Archive/File.h"
#include "Platform/ExeIo.h"

extern OsCriticalSection g_exeFileLock;

struct ExeFileEntry {
    ExeFileEntry(const char16_t* path, ExeIoFile* file, uint64_t size, int readOnlyReason);
    virtual ~ExeFileEntry();

    // Until a request is done, it holds references to the buffer and to the file.
    void StartReading(ExeFileRef<ExeFileBuffer> buffer, uint64_t offset);
    // Writes `count` of the buffer's bytes, beginning with the byte at index `first`, to `offset` in the file.
    void QueueWrite(ExeFileRef<ExeFileBuffer> buffer, uint64_t offset, uint32_t first, uint32_t count);
    uint32_t QueueFlush(uint64_t truncateTo = kExeIoKeepSize);
    virtual void OnFlushed(uint32_t /*key*/, int /*error*/) {}

    uint32_t references = 0;
    const char16_t* const path;
    HashNode<ExeFileEntry> node;
    ExeIoFile* const file;
    const uint64_t openSize;
    const int readOnlyReason;              // why the file can only be read; 0: it can be written, too
    uint64_t truncateTo = kExeIoKeepSize;  // the size to which the file is cut when it closes
};

ExeFileEntry* ExeFileFindOpened(const char16_t* path);
// `readOnlyReason` gets why the file can't be written or, if the result is null, why it can't be opened.
ExeIoFile* ExeFileOpenOnDisk(const char16_t* path, uint32_t flags, uint64_t& size, int& readOnlyReason);

// Opens the file at `path`, or returns it if it is open already: all who open a file share it. Returns null and an
// error if the file can't be opened, or not with these flags.
template <class T>
ExeFileRef<T> ExeFileFindOrOpen(const char16_t* path, uint32_t flags, int& error) {
    if (ExeFileEntry* found = ExeFileFindOpened(path)) {
        auto* entry = dynamic_cast<T*>(found);  // null: it is open as the other kind of file
        error = !entry ? kExeIoShared : flags & kFileWrite ? found->readOnlyReason : kExeIoNone;
        return error ? nullptr : entry;
    }
    uint64_t size;
    int readOnlyReason;
    ExeIoFile* file = ExeFileOpenOnDisk(path, flags, size, readOnlyReason);
    error = file ? kExeIoNone : readOnlyReason;
    return file ? new T(path, file, size, readOnlyReason) : nullptr;
}

// Hands contents to a caller outside the layer, who releases them with ExeFileReleaseData.
const void* ExeFileHandData(const ExeFileRef<ExeFileBuffer>& buffer, uint32_t& size);

// Both release the lock while they wait.
void ExeFileWaitForIoLimit(OsLockGuard& hold);
void ExeFileWaitForContents(OsLockGuard& hold, const ExeFileBuffer& buffer);
