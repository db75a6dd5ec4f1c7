// The worker pool has two threads: one runs the pollers, the other the queued file requests. The event system's pump is
// a poller, so the game itself runs on the first of them.
#pragma once

#include <string_view>

#include "Base/rtl/Types.h"

constexpr uint32_t kExeNoLimit = 0xFFFFFFFF;

// The main thread waits in ExeRunMain until ExeQuit is called.
int ExeRunMain();  // returns the program's exit code
void ExeQuit();
void ExePrintAndSetExitCode(std::string_view text);  // for messages that no window can show; the exit code becomes 1
void ExeIoEnsureStarted();
void ExeIoShutdown();  // runs automatically when the process exits; all pollers must have been removed
void ExeSleep(uint32_t ms);

// A poller is called repeatedly, always on the same thread. It gets the current time, and returns for how many ms it
// needn't be called.
using ExePollerProc = uint32_t (*)(uint32_t now);
void ExePollerAdd(ExePollerProc procedure);
void ExePollerRemove(ExePollerProc procedure);
void ExePollersCallNow();  // calls all pollers now, before their time has come; any thread may call this

// The error codes of files, also for the modules that open files.
enum ExeIoError : int {
    kExeIoNone = 0,
    kExeIoNotFound = 2,
    kExeIoBadPath = 3,  // also any failure without a code of its own
    kExeIoDenied = 4,   // also if the file exists already
    kExeIoShared = 5,   // another program has it open
};

// Files. Requests run in the order in which they were queued.
struct ExeIoFile;

enum class ExeIoKind : uint32_t { kFlush, kRead, kBarrier, kWrite };

struct ExeIoCompletion {
    UserWord user;    // the value given with the request
    uint32_t key;     // the key that was returned for the request
    int result;       // an ExeIoError; for a flush, the file's first error since the previous flush
    uint64_t offset;  // for a flush: the size to which it cut the file
    void* buffer;
    uint32_t size;
};
// Called on the thread of the requests, for each one queued with kExeIoNotify. It may queue more requests, but not wait
// for them.
using ExeIoCompletionProc = void (*)(ExeIoFile* file, ExeIoKind kind, const ExeIoCompletion& done, UserWord& fileUser);

// Without flags, an existing file is opened for writing if possible, and otherwise for reading.
enum ExeIoOpenFlags : uint32_t {
    kExeIoWrite = 1,      // must be writable; the file is made if it doesn't exist
    kExeIoMustExist = 4,  // with kExeIoWrite: never make the file
    kExeIoReadOnly = 8,
};
// `path` must be a full path, as OsPathFull returns it. If `error` is set even though the file was opened, the file can
// only be read.
ExeIoFile* ExeIoFileOpen(const char16_t* path, ExeIoCompletionProc completion, int& error, uint32_t flags,
                         UserWord fileUser, uint64_t* size = nullptr, uint64_t* writeTime = nullptr);

constexpr uint64_t kExeIoKeepSize = ~uint64_t(0);
void ExeIoFileClose(ExeIoFile* file, uint64_t truncateTo = kExeIoKeepSize);

// These queue a request and return its key. If a read goes beyond the end of the file, the rest is filled with zeros. A
// flush can also cut the file; kExeIoKeepSize leaves its size.
enum ExeIoRequestFlags : uint32_t { kExeIoNotify = 1 };
uint32_t ExeIoFileRead(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size, uint32_t flags, UserWord user);
uint32_t ExeIoFileWrite(ExeIoFile* file, const void* buffer, uint64_t offset, uint32_t size, uint32_t flags,
                        UserWord user);
uint32_t ExeIoFileFlush(ExeIoFile* file, uint32_t flags, uint64_t truncateTo, UserWord user);
uint32_t ExeIoFileBarrier(ExeIoFile* file, uint32_t flags, UserWord user);  // completes when all earlier requests have
bool ExeIoFileWait(uint32_t key, uint32_t ms);  // returns false if it is still queued or running

// Read or write immediately, on the calling thread. Return false if the disk failed. Reading beyond the end of the file
// is no failure.
bool ExeIoFileReadNow(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size);
bool ExeIoFileWriteNow(ExeIoFile* file, const void* buffer, uint64_t offset, uint32_t size);

// Reads bytes that the system still holds in memory, without waiting for the disk. Returns false if they aren't there,
// or if requests of this file are queued: then queue a read.
bool ExeIoFileReadCached(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size);

// Shows `text` to the player and ends the program immediately, as going on would lose data that isn't on the disk yet.
// This is also called when the disk is full.
[[noreturn]] void ExeIoEndProgram(const char* text);

// The disk operations behind these files. Tests replace them to simulate failures.
struct ExeIoDisk {
    // These return how many bytes they have read or written, or -1 with errno set. They may do less than asked.
    int64_t (*read)(int descriptor, void* buffer, size_t size, uint64_t offset);
    int64_t (*write)(int descriptor, const void* buffer, size_t size, uint64_t offset);
    int (*flush)(int descriptor);
    int (*truncate)(int descriptor, uint64_t size);
};
void ExeIoSetDisk(const ExeIoDisk* disk);  // null: the system's own operations
