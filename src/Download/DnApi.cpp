#include "Download/DnApi.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Base/rtl/Product.h"
#include "Base/rtl/Prop.h"
#include "Const/ConstManifest.h"
#include "Const/ConstTxtEmb.h"
#include "Download/DnArchive.h"
#include "Download/DnSplash.h"
#include "Download/DnTrack.h"
#include "Engine/Event/Evt.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/Expand/MdlBloat.h"
#include "Net/File/DnBloat.h"
#include "Platform/Install/OsInstance.h"
#include "Platform/Install/OsPatch.h"

namespace {

constexpr uint32_t kNoRequest = 0xFFFFFFFF;

struct InterruptibleRequest {
    std::vector<uint32_t> ids;
    uint32_t flags;
    uint32_t request;  // the request's id; kNoRequest: a cinematic has interrupted it
};
using InterruptibleRequests = std::vector<InterruptibleRequest>;

bool s_isEnabled = true;
bool s_isSuspended;
bool s_hasActivity;  // true from the first request until all files have arrived
DnMode s_mode;
std::vector<uint32_t> s_batch;
uint32_t s_batchFlags;
InterruptibleRequests s_foreground, s_background;
std::vector<DnDoneProc> s_callbacks[3];  // indexed by DnWhen

bool IsRunning(const InterruptibleRequest& entry) {
    return entry.request != kNoRequest && FcGetRequestStatus(entry.request) != FcStatus::kDone;
}

void Withdraw(InterruptibleRequests& requests) {
    for (const InterruptibleRequest& entry : requests)
        if (IsRunning(entry)) FcCancelRequest(entry.request);
    requests.clear();
}

uint32_t Submit(std::span<const uint32_t> ids, uint32_t flags) {
    const bool isInterruptible = flags & (kDnFetchInterruptible | kDnFetchInBackground), isLast = flags & kDnFetchLast;
    EdCheck(!ids.empty() && s_isEnabled);
    EdCheck(!isLast || (isInterruptible && !DnIsRestricted()));
    if (s_isSuspended && isInterruptible) return kNoRequest;
    uint32_t fcFlags = flags & kDnFetchFirst ? kFcUrgent : isLast ? kFcBackground : kFcNormal;
    if (flags & kDnFetchAlone) fcFlags |= kFcWithoutDependencies;
    if (flags & kDnFetchEverything) fcFlags |= kFcEverything;
    s_hasActivity = true;
    return FcRequestFiles(ids, fcFlags);
}

void Request(std::span<const uint32_t> ids, uint32_t flags) {
    uint32_t request = Submit(ids, flags);
    if (flags & kDnFetchInBackground)
        s_background.push_back({{ids.begin(), ids.end()}, flags, request});
    else if (flags & kDnFetchInterruptible)
        s_foreground.push_back({{ids.begin(), ids.end()}, flags, request});
    if (flags & kDnFetchShowsProgress) DnTrackRelease();
}

// Runs the callbacks in turn. If a callback requests more files, the remaining callbacks wait for these files, too.
void RunCallbacks(DnWhen when) {
    std::vector<DnDoneProc>& callbacks = s_callbacks[int(when)];
    while (!s_hasActivity && !callbacks.empty()) {
        DnDoneProc callback = callbacks.front();
        callbacks.erase(callbacks.begin());
        callback();
        DnFlushBatch();
    }
}

FcStatus Poll(FcProgress& progress) {
    DnFlushBatch();
    FcPumpMainThread();
    return FcGetProgress(progress);
}

// Runs the callbacks that can run now that the downloads have got this far.
void RunDueCallbacks(FcStatus status, const FcProgress& progress) {
    if (progress.mayGrow || progress.arrivedFiles != progress.totalFiles) return;
    s_hasActivity = false;
    RunCallbacks(DnWhen::kArrived);
    if (!FcHasUrgentRequests()) RunCallbacks(DnWhen::kUrgentStored);
    if (s_hasActivity || status != FcStatus::kDone) return;
    if (!s_isSuspended) {
        s_foreground.clear();
        s_background.clear();
    }
    RunCallbacks(DnWhen::kIdle);
}

}  // namespace

void DnRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags) {
    if (baseIds.empty() || !s_isEnabled) {
        if (flags & kDnFetchShowsProgress) DnTrackRelease();
        return;
    }
    const bool isBatched = s_mode != DnMode::kStartup;  // the start-up has no frames to collect requests for
    if (!isBatched || flags != s_batchFlags) DnFlushBatch();
    if (!isBatched) return Request(baseIds, flags);
    s_batch.insert(s_batch.end(), baseIds.begin(), baseIds.end());
    s_batchFlags = flags;
}

void DnFlushBatch() {
    if (s_batch.empty()) return;
    std::vector<uint32_t> ids;
    ids.swap(s_batch);
    Request(ids, s_batchFlags);
}

void DnCancelAll() {
    DnFlushBatch();
    Withdraw(s_foreground);
    Withdraw(s_background);
}

void DnSetMode(DnMode mode) {
    static constexpr FcTransferMode kAtFullSpeed{.minGroupToUnpack = 1, .sparesComputer = false, .sparesLine = false};
    static constexpr FcTransferMode kBesideTheGame{.minGroupToUnpack = 2, .sparesComputer = true, .sparesLine = false};
    static constexpr FcTransferMode kInTheWorld{.minGroupToUnpack = 2, .sparesComputer = true, .sparesLine = true};
    static constexpr FcTransferMode kTransfer[] = {kAtFullSpeed, kBesideTheGame, kBesideTheGame, kAtFullSpeed,
                                                   kInTheWorld};  // indexed by DnMode
    EdCheck(size_t(mode) < std::size(kTransfer));
    DnFlushBatch();
    s_mode = mode;
    FcSetTransferMode(kTransfer[int(mode)]);
}

void DnPump() {
    EdCheck(PropIsInteractive());
    DnFlushBatch();
    FcPumpMainThread();
}

bool DnPumpStore() { return FcPumpMainThread(); }

void DnStartBackground() {
    Withdraw(s_background);
    DnRequestFiles(ConstManifestGet(ConstManifest::kSoon), kDnFetchInBackground);
    DnRequestFiles(ConstManifestGet(ConstManifest::kLater), kDnFetchInBackground | kDnFetchLast);
}

void DnRestartBackground() {
    Withdraw(s_background);
    DnRequestFiles(ConstManifestGet(ConstManifest::kSoon));
}

void DnSuspendHeldRequests() {
    s_isSuspended = true;
    auto isFinished = [](const InterruptibleRequest& entry) {
        return entry.request != kNoRequest && !IsRunning(entry);
    };
    for (InterruptibleRequests* requests : {&s_foreground, &s_background}) {
        std::erase_if(*requests, isFinished);
        for (InterruptibleRequest& entry : *requests)
            if (entry.request != kNoRequest) FcCancelRequest(std::exchange(entry.request, kNoRequest));
    }
}

void DnResumeHeldRequests() {
    s_isSuspended = false;
    for (InterruptibleRequests* requests : {&s_foreground, &s_background})
        for (InterruptibleRequest& entry : *requests) entry.request = Submit(entry.ids, entry.flags);
}

bool DnIsSuspended() { return s_isSuspended; }

void DnAddIdleCallback(DnDoneProc procedure, DnWhen when) {
    DnFlushBatch();
    const bool isStoring = when == DnWhen::kUrgentStored && FcHasUrgentRequests();
    if (!s_hasActivity && !isStoring) return procedure();
    std::vector<DnDoneProc>& callbacks = s_callbacks[int(when)];
    if (std::ranges::find(callbacks, procedure) == callbacks.end()) callbacks.push_back(procedure);
}

void DnRemoveIdleCallback(DnDoneProc procedure) {
    for (std::vector<DnDoneProc>& callbacks : s_callbacks) std::erase(callbacks, procedure);
}

bool DnHasActivity() { return s_hasActivity; }

void DnTrackBegin(uint32_t flags) {
    DnFlushBatch();
    DnTrackStart(flags);
}

void DnTrackEnd() { DnTrackStop(); }
bool DnIsRestricted() { return DnTrackIsRestricted(); }

DnFigures DnPollProgress() {
    FcProgress progress;
    FcStatus status = Poll(progress);
    DnFigures figures = DnTrackQuery(status, progress);
    RunDueCallbacks(status, progress);
    return figures;
}

uint64_t DnPoll() {
    FcProgress progress;
    FcStatus status = Poll(progress);
    DnTrackCommitIfDue();
    uint64_t bytes = DnTrackBytes(status, progress);
    RunDueCallbacks(status, progress);
    return bytes;
}

void DnSetEnabled(bool isEnabled) {
    s_isEnabled = isEnabled;
    if (isEnabled) return;
    s_foreground.clear();
    s_background.clear();
}

bool DnIsEnabled() { return s_isEnabled; }

bool DnStartupCheck() {
    EdCheck(!PropContextCurrent());
    if (!OsPatchStartup()) return false;
    OsInstance instance = OsSingleInstance(GetProductName());
    // The other copy of the game usually shows its window. If it has none, the player gets a message.
    if (instance == OsInstance::kUnknown) DnErrorShow(ConstTxtEmbGet(kTxtAlreadyRunning));
    return instance == OsInstance::kOnly && DnArchiveOpen();
}

bool DnStartup(const DnStartOptions& options) {
    EdCheck(PropIsInteractive());
    if (!s_isEnabled) return true;
    DnBloatSetExpander(DnBloatKind::kTexture, GrImageBloatTexture);
    // MapBloatMemory stores the expanded map itself, so there is nothing to return in the array.
    DnBloatSetExpander(DnBloatKind::kMap, [](uint32_t id, DnBloatBytes file, Array<uint8_t>&, DnBloatJob*) {
        return MapBloatMemory(id, file);
    });
    DnBloatSetExpander(DnBloatKind::kModel, MdlBloatDownloaded);
    DnBloatSetExpander(DnBloatKind::kTerrainTexture, [](uint32_t, DnBloatBytes file, Array<uint8_t>& expanded,
                                                        DnBloatJob*) { return MapBloatMemoryTexture(file, expanded); });
    FcStart(DnArchiveGet(), options.absoluteNames ? kFcAbsoluteNames : 0u);
    DnSetMode(DnMode::kStartup);
    if (options.isInstalled && options.onConnecting) options.onConnecting();
    return DnSplashRun(options);
}

void DnShutdown() {
    EdCheck(!PropContextCurrent());
    DnSplashClose();
    FcStop();
    DnArchiveClose();
    s_foreground.clear();
    s_background.clear();
}
