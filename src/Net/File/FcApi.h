// Fetches content from the file servers. The game opens a file by its base id, which never changes. A file id names one
// version of a file: every new version has a new file id.
//
// A request names base ids. It includes all files on which the named files depend. Files are skipped if the data
// archive already has them in the servers' version. All other files are fetched, checked and stored in the background.
// A file that keeps arriving damaged counts as missing for a while: the request ends without it, and the caller won't
// find it in the archive. DnApi collects the game's requests and makes them here.
#pragma once

#include <span>

#include "Engine/Archive/File.h"

constexpr uint32_t kFcDependencyList = 4097;  // the base ids of special files
constexpr uint32_t kFcClientProgram = 4102;

enum FcStartFlags : uint32_t { kFcAbsoluteNames = 1 };  // looks the servers up by names that end in a dot
void FcStart(HArchive archive, uint32_t flags);  // call this on the game thread, which also stores some of the content
void FcStop();                                   // call this after the game thread has ended

enum FcRequestFlags : uint32_t {
    // The first three values are groups. Files of a higher group are fetched first. The other values are flags.
    kFcBackground = 0,
    kFcNormal = 1,
    kFcUrgent = 2,
    // When the request is done, posts an event with tag 0 and id 0, which carries the request's id.
    kFcPostWhenDone = 0x10,
    kFcWithoutDependencies = 0x20,
    kFcEverything = 0x40,  // requests everything that the servers have; the ids don't matter
};
// A request belongs to the thread that makes it. Other threads can't use the id of the request.
uint32_t FcRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags);
uint32_t FcRequestClientUpdate();  // fetches the program that the servers announce
void FcCancelRequest(uint32_t request);
// Returns whether one of these files is missing because it kept arriving damaged. A new request may succeed.
bool FcIsLacking(std::span<const uint32_t> baseIds, uint32_t flags);

enum class FcStatus : uint32_t {
    kLookingUp = 0,
    kConnecting = 1,
    kServing = 2,
    kDone = 3,      // no request is waiting for files
    kNoServer = 4,  // no usable server has been found so far, but the search goes on
};
FcStatus FcGetRequestStatus(uint32_t request);        // `request` 0: returns the status of all requests of all threads
FcStatus FcGetServerInfo(uint32_t& clientProgramId);  // kDone: `clientProgramId` is set to the program's file id

// The counts begin at FcStart. A file counts as created when a request finds that it is missing, as finished when its
// bytes have arrived, and as destroyed when it is stored or no longer wanted.
struct FcProgress {
    uint32_t transferBytes;  // the received part of the current file
    uint32_t transferSize;   // the size of the current file
    uint32_t finished;
    uint32_t finishedWithoutTransfer;  // finished files that an earlier run had fetched, or that were cancelled
    uint32_t destroyed;
    uint32_t created;
    uint64_t totalBytes;
    bool isWaiting;  // there may be more files, because some requests don't know all their files yet
};
FcStatus FcGetProgress(FcProgress& progress);

// Call this in every frame, on the game thread. Returns whether a file was stored.
bool FcPumpMainThread();

// Says how much of the computer and the connection the downloads may use.
struct FcTransferMode {
    uint32_t storeFrom;   // files of lower groups are only put into the archive, and unpacked later
    bool sparesComputer;  // the downloads only do light work, in small steps
    bool sparesLine;      // the downloads leave the connection to the game's own messages
};
void FcSetTransferMode(const FcTransferMode& mode);

uint32_t FcGetClientPort();  // returns the port that last worked; the login servers use the same port
