// The downloader: here the game asks for content that the data archive may not have yet. It is fetched in the
// background, and most modules just open their files once it is there:
//
//     DnRequestFiles(ids, kDnFetchFirst);
//     DnAddIdleCallback(OnArrived, DnWhen::kArrived);
//
// Requests of one frame with the same flags leave together. All of this is for the game thread.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

enum DnFetchFlags : uint32_t {
    kDnFetchHeld = 0x00001,  // until it has come: DnCancelAll withdraws it, and cinematics interrupt it
    kDnFetchShowsProgress = 0x00002,
    kDnFetchAlone = 0x00004,  // without the files that these need
    kDnFetchLast = 0x00008,   // after all others; only together with one of the held flags
    kDnFetchFirst = 0x00010,
    kDnFetchEverything = 0x00020,        // all that the servers have; the ids don't matter
    kDnFetchHeldInBackground = 0x10000,  // held, and beside what the game waits for
};
void DnRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags = 0);
void DnFlushBatch();  // what was asked for in this frame leaves now
void DnCancelAll();   // the held ones

// What the game is doing decides how much of the computer and the line the downloads may take.
enum class DnMode : uint32_t { kStartup, kPreGame, kCreation, kLoading, kWorld };
void DnSetMode(DnMode mode);
void DnPump();       // every frame
bool DnPumpStore();  // only stores what has come; true: a file was stored

void DnStartBackground();    // fetches what the game is likely to need one day
void DnRestartBackground();  // the same for its more important half, while a map is loading

void DnSuspendHeldRequests();  // a cinematic begins, and ends
void DnResumeHeldRequests();
bool DnIsSuspended();

// Calls back once. Nothing may be on its way: then it does so at once.
enum class DnWhen {
    kArrived,  // every file that was asked for has come; some may still have to be stored
    kIdle,     // there is nothing more to do
};
using DnIdleProc = void (*)();
void DnAddIdleCallback(DnIdleProc procedure, DnWhen when);
void DnRemoveIdleCallback(DnIdleProc procedure);
bool DnHasActivity();

// Progress, counted from DnTrackBegin on. Ask for it regularly: the callbacks run then.
enum DnTrackFlags : uint32_t {
    kDnTrackHeld = 1,        // the position doesn't move before a request with kDnFetchShowsProgress
    kDnTrackRestricted = 2,  // the player waits: there may be no requests with kDnFetchLast
};
void DnTrackBegin(uint32_t flags);
void DnTrackEnd();
bool DnIsRestricted();

enum class DnPhase : uint32_t { kConnecting = 0, kDownloading = 2, kUnpacking = 3, kLoading = 4, kFailed = 5 };
struct DnFigures {
    uint32_t stamp;     // another one when anything has changed
    uint32_t percent;   // 0 to 100
    uint32_t position;  // the same in finer steps: 0 to 4096
    DnPhase phase;
    uint64_t bytes;
    uint32_t bytesPerSecond;
    int32_t filesLeft;  // -1: not known
};
DnFigures DnPollProgress();
uint64_t DnPoll();  // the bytes alone

// The start and the end. The first thread makes the checks, and ends it all when the game thread is gone.
void DnSetEnabled(bool isEnabled);  // without it the archive is all there is
bool DnIsEnabled();
bool DnStartupCheck();  // false: end the program
struct DnStartOptions {
    bool isInstalled;
    bool wantsEverything;           // fetch all that there is, and end
    bool isForced;                  // look for content on the installation's discs
    bool absoluteNames;             // of the servers, with a dot at their end
    uint32_t language;              // of the texts that the start needs
    void (*meanwhile)() = nullptr;  // while the servers are asked, if this copy is for playing
};
bool DnStartup(const DnStartOptions& options);  // brings program and content up to date. False: end the program
void DnSplashClose();                           // the game has its own window now
void DnShutdown();
