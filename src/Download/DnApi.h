// The downloader. Here the game asks for content that the data archive may not have yet. The content is fetched in the
// background. When it has arrived, most modules just open their files:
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
    kDnFetchHeld = 0x00001,           // DnCancelAll withdraws the request, and cinematics interrupt it
    kDnFetchShowsProgress = 0x00002,  // if kDnTrackHeld holds the progress back, the progress moves from now on
    kDnFetchAlone = 0x00004,          // fetches only the requested files, not the files that these depend on
    kDnFetchLast = 0x00008,           // fetches these files after all others; needs one of the "held" flags
    kDnFetchFirst = 0x00010,
    kDnFetchEverything = 0x00020,        // fetches everything that the servers have; the ids don't matter
    kDnFetchHeldInBackground = 0x10000,  // like kDnFetchHeld, but for files that the game isn't waiting for
};
void DnRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags = 0);
void DnFlushBatch();  // sends this frame's requests now
void DnCancelAll();   // withdraws the held requests

// What the game is doing decides how much of the computer and the connection the downloads may use.
enum class DnMode : uint32_t { kStartup, kPreGame, kCreation, kLoading, kWorld };
void DnSetMode(DnMode mode);
void DnPump();       // call it every frame
bool DnPumpStore();  // only stores files that have arrived; returns whether a file was stored

void DnStartBackground();    // fetches what the game is likely to need later
void DnRestartBackground();  // fetches only the files that are needed soonest, while a map is loading

// Call these functions when a cinematic begins and ends. In between, the held requests pause.
void DnSuspendHeldRequests();
void DnResumeHeldRequests();
bool DnIsSuspended();

enum class DnWhen {
    kArrived,  // every requested file has arrived, but some files may not be stored yet
    kIdle,     // every requested file has arrived and is stored
};
using DnIdleProc = void (*)();
// Calls `procedure` once, as soon as `when` is reached. If no downloads are running, the call comes immediately.
void DnAddIdleCallback(DnIdleProc procedure, DnWhen when);
void DnRemoveIdleCallback(DnIdleProc procedure);
bool DnHasActivity();

// The progress of the downloads since DnTrackBegin. Call DnPollProgress or DnPoll regularly, because both also run the
// idle callbacks.
enum DnTrackFlags : uint32_t {
    kDnTrackHeld = 1,        // the progress doesn't move until there is a request with kDnFetchShowsProgress
    kDnTrackRestricted = 2,  // the player is waiting: requests with kDnFetchLast aren't allowed
};
void DnTrackBegin(uint32_t flags);
void DnTrackEnd();
bool DnIsRestricted();

enum class DnPhase : uint32_t { kConnecting = 0, kDownloading = 2, kUnpacking = 3, kLoading = 4, kFailed = 5 };
struct DnFigures {
    uint32_t stamp;     // changes whenever another member changes
    uint32_t percent;   // 0 to 100
    uint32_t position;  // the progress in finer steps: 0 to 4096
    DnPhase phase;
    uint64_t bytes;
    uint32_t bytesPerSecond;
    int32_t filesLeft;  // -1: the number isn't known
};
DnFigures DnPollProgress();
uint64_t DnPoll();  // returns only DnFigures::bytes

// These functions start and end the downloader. The first thread calls DnSetEnabled and DnStartupCheck at the start,
// and DnShutdown after the game thread has ended.
void DnSetEnabled(bool isEnabled);  // false: nothing is downloaded, and the game uses what the archive has
bool DnIsEnabled();
bool DnStartupCheck();  // returns false if the program has to end
struct DnStartOptions {
    bool isInstalled;               // false: this copy only installs the program
    bool wantsEverything;           // fetches everything that the servers have, then ends the program
    bool isForced;                  // looks for content on the installation discs
    bool absoluteNames;             // looks the servers up by names that end in a dot
    uint32_t language;              // the language of the texts that the start needs
    void (*meanwhile)() = nullptr;  // runs while the program waits for the servers' answer, if `isInstalled` is true
};
// Updates the program and its content. Returns false if the program has to end.
bool DnStartup(const DnStartOptions& options);
void DnSplashClose();  // call it when the game has a window of its own
void DnShutdown();
