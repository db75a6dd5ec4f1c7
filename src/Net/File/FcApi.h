// Fetches content from the file servers. The game opens a file by its base id, which never changes. A file id names
// one version of the file: every new version has a new one.
//
// A request names base ids, and includes all files that these depend on. Files that the data archive already has in
// the servers' version are skipped. The others are fetched, checked and stored in the background. A file that keeps
// arriving damaged counts as missing for a while: the request ends without it, and the caller won't find it in the
// archive. DnApi gathers the game's requests and makes them here.
#pragma once

#include <span>

#include "Engine/Archive/File.h"

constexpr uint32_t kFcDependencyList = 4097;  // special base ids
constexpr uint32_t kFcClientProgram = 4102;

enum FcStartFlags : uint32_t { kFcAbsoluteNames = 1 };  // looks the servers up by names that end in a dot
void FcStart(HArchive archive, uint32_t flags);  // call this on the game thread, which also stores some of the content
void FcStop();                                   // call this after the game thread has ended

enum FcRequestFlags : uint32_t {
    // The first three are groups: files of a higher group are fetched first. The others are flags.
    kFcBackground = 0,
    kFcNormal = 1,
    kFcUrgent = 2,
    kFcPostWhenDone = 0x10,  // posts an event with tag 0 and id 0; its data is the request's id
    kFcWithoutDependencies = 0x20,
    kFcEverything = 0x40,  // everything that the servers have; the ids don't matter
};
// A request belongs to the thread that makes it. Other threads can't use its id.
uint32_t FcRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags);
uint32_t FcRequestClientUpdate();  // fetches the program that the servers announce
void FcCancelRequest(uint32_t request);
// Returns whether one of these files is missing because it kept arriving damaged. A new request may succeed.
bool FcHasFailedFiles(std::span<const uint32_t> baseIds, uint32_t flags);

enum class FcStatus : uint32_t {
    kLookingUp = 0,
    kConnecting = 1,
    kServing = 2,
    kDone = 3,      // there is nothing to wait for
    kNoServer = 4,  // no usable server has been found; the search goes on
};
FcStatus FcGetRequestStatus(uint32_t request);        // `request` 0: all requests of all threads
bool FcHasUrgentRequests();                           // of all threads
FcStatus FcGetServerInfo(uint32_t& clientProgramId);  // kDone: the program's file id is known

// The counts of files begin at FcStart.
struct FcProgress {
    uint32_t currentFileReceived;   // the received part of the current file
    uint32_t currentFileSize;       // the size of the current file
    uint32_t arrivedFiles;          // files whose bytes have arrived; some may not be stored yet
    uint32_t filesWithoutTransfer;  // those of them that an earlier run had fetched, or that were cancelled
    uint32_t doneFiles;             // files that are stored, or no longer wanted
    uint32_t totalFiles;            // files that requests have found missing, also those that have arrived since
    uint64_t totalReceived;         // in bytes
    bool mayGrow;                   // there may be more files, because some requests don't know all their files yet
};
FcStatus FcGetProgress(FcProgress& progress);

// Call it every frame, on the game thread. Returns whether a file was stored.
bool FcPumpMainThread();

// How much of the computer and the connection the downloads may use.
struct FcTransferMode {
    // The lowest group whose files are unpacked at once. The archive keeps the others packed.
    uint32_t minGroupToUnpack;
    bool sparesComputer;  // only light work, in small steps
    bool sparesLine;      // leaves the connection to the game's own messages
};
void FcSetTransferMode(const FcTransferMode& mode);

uint32_t FcGetClientPort();  // the port that last worked; the login servers use it, too
