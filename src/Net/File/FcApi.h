// Content from the file servers. The game opens a file under its base id, which never changes; its file id names one
// version of it, and a new version has a new one. A request names base ids. Whatever these files need comes with them,
// files that the data archive already holds in the servers' version are skipped, and the rest is fetched, checked and
// stored there in the background. One that keeps coming damaged counts as missing for a while: a request is done all
// the same, and whoever made it doesn't find the file. DnApi gathers the game's requests and makes them here.
#pragma once

#include <span>

#include "Engine/Archive/File.h"

constexpr uint32_t kFcDependencyList = 4097;  // base ids with a meaning of their own
constexpr uint32_t kFcClientProgram = 4102;

enum FcStartFlags : uint32_t { kFcAbsoluteNames = 1 };  // look the servers up by names that end in a dot
void FcStart(HArchive archive, uint32_t flags);         // on the game thread, which also stores some of the content
void FcStop();                                          // once the game thread is gone

enum FcRequestFlags : uint32_t {
    kFcBackground = 0,  // the group: more urgent files go first
    kFcNormal = 1,
    kFcUrgent = 2,
    kFcPostWhenDone = 0x10,  // an event with tag 0 and id 0, its data the request's id
    kFcWithoutDependencies = 0x20,
    kFcEverything = 0x40,  // all that the servers have; the ids don't matter
};
// A request is its thread's own: its id means nothing to others.
uint32_t FcRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags);
uint32_t FcRequestClientUpdate();  // the program that the servers announce
void FcCancelRequest(uint32_t request);
// Whether a file of such a request isn't there because it kept coming damaged. The next request may bring it.
bool FcIsLacking(std::span<const uint32_t> baseIds, uint32_t flags);

enum class FcStatus : uint32_t {
    kLookingUp = 0,
    kConnecting = 1,
    kServing = 2,
    kDone = 3,      // there is nothing to wait for
    kNoServer = 4,  // none can be found, or none that is of use; the search goes on
};
FcStatus FcGetRequestStatus(uint32_t request);        // 0: all requests of all threads
FcStatus FcGetServerInfo(uint32_t& clientProgramId);  // kDone: the file id of the program is known

// Counts go on from the start. A file is created when it is first wanted and missing, finished when its bytes are here,
// and destroyed when it is stored or no longer wanted.
struct FcProgress {
    uint32_t transferBytes;  // of the file on its way right now
    uint32_t transferSize;
    uint32_t finished;
    uint32_t finishedWithoutTransfer;  // of the finished ones: an earlier run had fetched them, or they were cancelled
    uint32_t destroyed;
    uint32_t created;
    uint64_t totalBytes;
    bool isWaiting;  // there will be more files: what some request needs isn't known yet
};
FcStatus FcGetProgress(FcProgress& progress);

// Every frame, on the game thread. True: a file was stored.
bool FcPumpMainThread();

// How much of the machine the downloads may take.
struct FcTransferMode {
    uint32_t storeFrom;   // files of lower groups are put aside as they came, and unpacked later
    bool sparesComputer;  // only light work, in small steps
    bool sparesLine;      // the game's own messages need it
};
void FcSetTransferMode(const FcTransferMode& mode);

uint32_t FcGetClientPort();  // where the servers were last found; the login servers use it too
