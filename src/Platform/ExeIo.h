// The worker pool: one thread runs the pollers, another one the queued file requests. The event system's pump is a
// poller, so the game itself runs on the first of them.
#pragma once

#include <string_view>

#include "Base/rtl/Types.h"

constexpr uint32_t kExeNoLimit = 0xFFFFFFFF;

// The first thread waits in ExeRunMain until ExeQuit.
int ExeRunMain();  // returns the program's exit code
void ExeQuit();
void ExeTellTerminal(std::string_view text);  // what no window can tell the player; the exit code isn't 0 then
void ExeIoEnsureStarted();
void ExeIoShutdown();  // runs by itself when the process exits; the pollers must be gone by then
void ExeSleep(uint32_t ms);

// A poller is called again and again, always on the same thread. It gets the time and returns how many ms it can be
// left alone.
using ExePollerProc = uint32_t (*)(uint32_t now);
void ExePollerAdd(ExePollerProc procedure);
void ExePollerRemove(ExePollerProc procedure);
void ExePollerWake();  // a poller has work before the time it named; any thread

// File error codes, from here up to the modules that open files.
enum ExeIoError : int {
    kExeIoNone = 0,
    kExeIoNotFound = 2,
    kExeIoBadPath = 3,  // and any failure without a code of its own
    kExeIoDenied = 4,   // or already there
    kExeIoShared = 5,   // someone else has it open
};

// Files. Their requests run in the order in which they were queued.
struct ExeIoFile;

enum class ExeIoKind : uint32_t { kFlush, kRead, kBarrier, kWrite };

struct ExeIoCompletion {
    UserWord user;    // as given when the request was queued
    uint32_t key;     // as returned then
    int result;       // a file error code. A flush: the file's first failure since the last one
    uint64_t offset;  // of a flush: where it cut the file
    void* buffer;
    uint32_t size;
};
// Called on the requests' thread, for each one queued with kExeIoNotify. It may queue more, but not wait for them.
using ExeIoCompletionProc = void (*)(ExeIoFile* file, ExeIoKind kind, const ExeIoCompletion& done, UserWord& fileUser);

enum ExeIoOpenFlags : uint32_t {
    kExeIoWrite = 1,      // must be writable; made when missing
    kExeIoMustExist = 4,  // never make it
    kExeIoReadOnly = 8,
};
// The path is in full, as OsPathFull gives it. `error` can be set on success too: the file could only be opened for
// reading.
ExeIoFile* ExeIoFileOpen(const char16_t* path, ExeIoCompletionProc completion, int& error, uint32_t flags,
                         UserWord fileUser, uint64_t* size = nullptr, uint64_t* writeTime = nullptr);

constexpr uint64_t kExeIoKeepSize = ~uint64_t(0);
void ExeIoFileClose(ExeIoFile* file, uint64_t truncateTo = kExeIoKeepSize);

// Queued requests return their key. The part of a read beyond the file's end is filled with zeros.
enum ExeIoRequestFlags : uint32_t { kExeIoNotify = 1 };
uint32_t ExeIoFileRead(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size, uint32_t flags, UserWord user);
uint32_t ExeIoFileWrite(ExeIoFile* file, const void* buffer, uint64_t offset, uint32_t size, uint32_t flags,
                        UserWord user);
uint32_t ExeIoFileFlush(ExeIoFile* file, uint32_t flags, uint64_t truncateTo, UserWord user);
uint32_t ExeIoFileBarrier(ExeIoFile* file, uint32_t flags, UserWord user);  // does nothing, in its turn
bool ExeIoFileWait(uint32_t key, uint32_t ms);                              // false: still queued or running

// Right now, on the calling thread. False: the disk failed; the end of the file is no failure.
bool ExeIoFileReadNow(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size);
bool ExeIoFileWriteNow(ExeIoFile* file, const void* buffer, uint64_t offset, uint32_t size);

// The same for bytes that the system still holds in memory, while no request of the file waits. False: queue a read.
bool ExeIoFileReadCached(ExeIoFile* file, void* buffer, uint64_t offset, uint32_t size);

// Tells the player and ends the program at once: to go on would lose what is not on the disk yet. A full disk comes
// here by itself.
[[noreturn]] void ExeIoStopForDisk(const char* text);

// The disk under these files. Tests put one here that fails on demand.
struct ExeIoDisk {
    // Each returns the bytes done, or -1 with errno set; they may do less than asked.
    int64_t (*read)(int descriptor, void* buffer, size_t size, uint64_t offset);
    int64_t (*write)(int descriptor, const void* buffer, size_t size, uint64_t offset);
    int (*flush)(int descriptor);
    int (*truncate)(int descriptor, uint64_t size);
};
void ExeIoSetDisk(const ExeIoDisk* disk);  // null: the real one
