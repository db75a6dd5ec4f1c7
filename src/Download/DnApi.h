// The downloader: here the game asks for content that the data archive may not have yet. It is fetched in the
// background, and most modules just open their files once it is there:
//
//     DnRequestFiles(ids, kDnFetchFirst);
//     DnAddIdleCallback(OnArrived, DnWhen::kArrived);
//
// Requests made in one frame with the same flags are sent together. Unless noted otherwise, call these functions on the
// game thread.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

enum DnFetchFlags : uint32_t {
    kDnFetchInterruptible = 0x00001,  // DnCancelAll withdraws the request, and cinematics interrupt it
    kDnFetchShowsProgress = 0x00002,  // shows the progress from now on, if kDnTrackBarStopped had stopped it
    kDnFetchAlone = 0x00004,          // fetches only these files, not those that they depend on
    kDnFetchLast = 0x00008,           // fetches these files after all others; only for interruptible requests
    kDnFetchFirst = 0x00010,
    kDnFetchEverything = 0x00020,    // everything that the servers have; the ids don't matter
    kDnFetchInBackground = 0x10000,  // interruptible, too; for files that the game isn't waiting for
};
void DnRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags = 0);
void DnFlushBatch();  // sends this frame's requests now
void DnCancelAll();   // withdraws the interruptible requests

// What the game is doing decides how much of the computer and the connection the downloads may use.
enum class DnMode : uint32_t { kStartup, kPreGame, kCreation, kLoading, kWorld };
void DnSetMode(DnMode mode);
void DnPump();       // call it every frame
bool DnPumpStore();  // only stores files that have arrived; returns whether a file was stored

void DnStartBackground();    // fetches what the game is likely to need later
void DnRestartBackground();  // fetches only the files that are needed soonest, while a map is loading

// Call these when a cinematic begins and ends: interruptible requests pause in between.
void DnSuspendHeldRequests();
void DnResumeHeldRequests();
bool DnIsSuspended();

enum class DnWhen {
    kArrived,       // every requested file has arrived; some may not be stored yet
    kUrgentStored,  // every requested file has arrived, and those with kDnFetchFirst are stored
    kIdle,          // every requested file is stored; in the world, this can take until the player leaves it
};
using DnDoneProc = void (*)();
// Calls `procedure` once, as soon as `when` is reached. kIdle doesn't wait at all if every file has arrived before this
// call, even if some aren't stored yet. Requests that have been withdrawn or interrupted don't count, so their files
// may be missing.
void DnAddIdleCallback(DnDoneProc procedure, DnWhen when);
void DnRemoveIdleCallback(DnDoneProc procedure);
bool DnHasActivity();  // whether requested files are still on their way

// Progress since DnTrackBegin. Call DnPollProgress or DnPoll regularly: they also run the idle callbacks, and commit
// the archive.
enum DnTrackFlags : uint32_t {
    kDnTrackBarStopped = 1,   // the progress doesn't move until there is a request with kDnFetchShowsProgress
    kDnTrackPlayerWaits = 2,  // the player is waiting: requests with kDnFetchLast aren't allowed
};
void DnTrackBegin(uint32_t flags);
void DnTrackEnd();
bool DnIsRestricted();  // whether kDnTrackPlayerWaits is set

enum class DnPhase : uint32_t { kConnecting = 0, kDownloading = 2, kUnpacking = 3, kLoading = 4, kFailed = 5 };
struct DnFigures {
    uint32_t hash;      // changes whenever one of the other figures does
    uint32_t percent;   // 0 to 100
    uint32_t position;  // the progress in finer steps: 0 to 4096
    DnPhase phase;
    uint64_t bytes;
    uint32_t bytesPerSecond;
    int32_t filesLeft;  // -1: not known
};
DnFigures DnPollProgress();
uint64_t DnPoll();  // returns only the bytes

// Start and end. The first thread calls DnSetEnabled and DnStartupCheck, and DnShutdown after the game thread has
// ended.
void DnSetEnabled(bool isEnabled);  // false: nothing is downloaded, and the game uses what the archive has
bool DnIsEnabled();
bool DnStartupCheck();  // false: end the program
struct DnStartOptions {
    bool isInstalled;                  // false: this copy only installs the program
    bool wantsEverything;              // fetches everything that the servers have, then ends the program
    bool usesDiscs;                    // looks for content on the installation discs
    bool absoluteNames;                // looks the servers up by names that end in a dot
    uint32_t language;                 // for the texts that the start needs
    void (*onConnecting)() = nullptr;  // called while the file servers are being contacted, if `isInstalled`
};
bool DnStartup(const DnStartOptions& options);  // updates the program and its content. False: end the program
void DnSplashClose();                           // call it when the game has a window of its own
void DnShutdown();
