#include "Net/File/FcApi.h"

#include <memory>
#include <utility>

#include "Base/rtl/Hash.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Event/Evt.h"
#include "Net/File/FcArchive.h"
#include "Net/File/FcSrv.h"
#include "Platform/ExeTimer.h"

namespace {

constexpr uint32_t kMaxInFlight = 32;
constexpr uint32_t kMaxBatch = 16;  // files per message; a message waits until there is room for a full batch

constexpr uint32_t kGroupMask = 3;  // the bits of FcRequestFlags that hold the group

FcProgress s_progress;  // only the counts of files; FcGetProgress adds the rest

// A file that some request waits for. Requests share it, and it is fetched once.
struct Item : FcVersion, std::enable_shared_from_this<Item> {
    explicit Item(FcVersion version) : FcVersion(version) { ++s_progress.totalFiles; }
    ~Item() {
        if (!hasArrived) CountArrival(Origin::kElsewhere);
        ++s_progress.doneFiles;
        FcArchiveStopExpecting(fileId);
    }
    enum class Origin { kServer, kElsewhere };  // kElsewhere: from an earlier run, or cancelled
    void CountArrival(Origin origin) {
        hasArrived = true;
        ++s_progress.arrivedFiles;
        if (origin == Origin::kElsewhere) ++s_progress.filesWithoutTransfer;
    }

    HashNode<Item> node;
    uint32_t olderId = 0;  // the older version that the server was told about
    bool hasArrived = false;
    bool isRepeated = false;  // the file has arrived damaged: request all of it
};
using ItemRef = std::shared_ptr<Item>;

struct Request {
    Link<Request> link;
    uint32_t id;
    uint32_t flags;
    EvtContext* eventContext;  // of the requesting thread
    PropContext* thread;
    Array<uint32_t> baseIds;
    bool hasAllFiles = false;  // `items` is complete
    Array<ItemRef> items;
    uint32_t scanned = 0;  // how many items have been fetched or requested

    uint32_t Group() const { return flags & kGroupMask; }
};

struct State {
    OsCriticalSection lock;
    HArchive archive = nullptr;  // null while stopped
    PropContext* timerContext = nullptr;
    List<Request, &Request::link> requests;  // the most urgent first
    Hash<Item, &Item::node, &Item::fileId> items{2048, 65536};
    Array<ItemRef> inFlight;  // in the order of the requests; a null marks a point at which all requests were cancelled

    uint32_t connection = 0;  // see FcSrvGetCurrent
    uint32_t clientProgramId = 0;
    uint32_t dependencyListId = 0;
    ExeTimer* listTimer = nullptr;  // loads the dependency list when a request needs it
    bool needsList = false;         // there has been a request
    bool isListRequested = false;
    bool isListLoaded = false;
};
State& s_client = *new State;

// Files that are being fetched.

uint32_t CountInFlight() {
    return uint32_t(std::ranges::count_if(s_client.inFlight, [](const ItemRef& item) { return item != nullptr; }));
}

// Finds a file that is being fetched, and sets `index` to its place in the queue.
ItemRef FindInFlight(uint32_t fileId, uint32_t& index) {
    for (index = 0; index < s_client.inFlight.Count(); ++index)
        if (const ItemRef& item = s_client.inFlight[index]; item && item->fileId == fileId) return item;
    return nullptr;
}

void RemoveInFlight(uint32_t index, uint32_t count) {
    s_client.inFlight.RemoveAt(index, count);
    if (CountInFlight() == 0) FcSrvSetBusy(false);
}

// Makes SendRequests go through all files again, and request those that are no longer being fetched.
void Rescan() {
    for (Request* request : s_client.requests) request->scanned = 0;
}

// Making requests.

Request* MakeRequest(uint32_t flags) {
    // Each thread numbers its own requests.
    uint32_t id = uint32_t(PropGet(kPropFileRequests)) + 1;
    if (id == 0) id = 1;  // 0 stands for all requests
    PropSet(kPropFileRequests, id);
    return new Request{.link = {},
                       .id = id,
                       .flags = flags,
                       .eventContext = EvtGetContext(),
                       .thread = PropContextCurrent(),
                       .baseIds = {}};
}

void AddFile(Request& request, FcVersion version) {
    uint32_t olderId;
    FcFileState state = FcArchiveCheckFile(request.Group(), version, olderId);
    if (state == FcFileState::kStored) return;
    ItemRef item;
    if (Item* known = s_client.items.Find(version.fileId)) {
        item = known->shared_from_this();
    } else {
        item = std::make_shared<Item>(version);
        s_client.items.Insert(item.get());
        if (state == FcFileState::kArrived)
            item->CountArrival(Item::Origin::kElsewhere);  // an earlier request or run has fetched the file
    }
    request.items.Add(std::move(item));
}

// Requests a file that the client itself needs, ahead of all others.
Request* RequestFile(FcVersion version) {
    Request* request = MakeRequest(kFcUrgent);
    s_client.requests.InsertFirst(request);
    request->hasAllFiles = true;
    AddFile(*request, version);
    return request;
}

Array<FcVersion> FilesOf(std::span<const uint32_t> baseIds, uint32_t flags) {
    Array<FcVersion> files;
    if (flags & kFcEverything) {
        FcDepAllPairs(files);
    } else {
        for (uint32_t baseId : baseIds) files.Add(FcVersion{0, baseId});  // FcDepExpand finds the file ids
    }
    FcDepExpand(files, flags & kFcWithoutDependencies);
    return files;
}

// Adds the files that a request needs. Returns false if the dependency list hasn't been loaded yet.
bool TryToAddFiles(Request& request) {
    if (request.hasAllFiles) return true;
    if (!s_client.isListLoaded) return false;
    for (FcVersion file : FilesOf({request.baseIds.Data(), request.baseIds.Count()}, request.flags))
        AddFile(request, file);
    request.hasAllFiles = true;
    request.baseIds.Free();
    return true;
}

// Sending and completing requests.

void SendBatch(Array<FcFileRequest>& batch) {
    if (!batch.IsEmpty()) FcSrvSendRequests(s_client.connection, {batch.Data(), batch.Count()});
    batch.Clear();
}

void SendRequests() {
    if (!s_client.connection) return;
    Array<FcFileRequest> batch;
    bool isFull = FcArchiveIsOverloaded();
    uint32_t inFlight = CountInFlight();
    for (Request* request : s_client.requests) {
        if (!TryToAddFiles(*request)) break;
        for (; !isFull && request->scanned < request->items.Count(); ++request->scanned) {
            const ItemRef& item = request->items[request->scanned];
            uint32_t olderId, index;
            if (FcArchiveCheckFile(request->Group(), *item, olderId) != FcFileState::kMissing) continue;
            if (FindInFlight(item->fileId, index)) continue;
            // Without room, the other requests can't send anything, either. But their files are still looked up.
            const bool hasRoomForBatch = inFlight + kMaxBatch <= kMaxInFlight;
            if (inFlight == kMaxInFlight || (batch.IsEmpty() && !hasRoomForBatch)) break;
            item->olderId = item->isRepeated ? 0 : olderId;
            if (inFlight == 0) FcSrvSetBusy(true);
            ++inFlight;
            s_client.inFlight.Add(item);
            batch.Add(FcFileRequest{item->fileId, item->olderId});
            if (batch.Count() == kMaxBatch) SendBatch(batch);
        }
    }
    SendBatch(batch);
}

enum class Check { kScannedItems, kAllItems };  // kScannedItems: only those that SendRequests has gone through

// Removes files from a request if the archive already has them.
void RemoveDoneItems(Request& request, Check check) {
    const uint32_t scannedBefore = request.scanned;
    const uint32_t end = check == Check::kAllItems ? request.items.Count() : scannedBefore;
    uint32_t kept = 0;  // the remaining files move to the front
    for (uint32_t i = 0; i < end; ++i) {
        uint32_t olderId;
        if (FcArchiveCheckFile(request.Group(), *request.items[i], olderId) != FcFileState::kStored)
            std::swap(request.items[kept++], request.items[i]);
        else if (i < scannedBefore)
            --request.scanned;
    }
    request.items.RemoveAt(kept, end - kept);
}

void CompleteRequests(Check check = Check::kScannedItems) {
    for (Request* request : s_client.requests) {
        if (!request->hasAllFiles) continue;
        RemoveDoneItems(*request, check);
        if (!request->items.IsEmpty()) continue;
        if (EvtContext* context = request->eventContext) {
            EvtSignalRequest(context, request->id);
            if (request->flags & kFcPostWhenDone) EvtPost(context, 0, 0, &request->id, sizeof request->id);
        }
        delete request;
    }
}

void SendAndCompleteRequests() {
    SendRequests();
    CompleteRequests();
}

Request* FindRequest(uint32_t id) {
    for (Request* request : s_client.requests)
        if (request->id == id && request->thread == PropContextCurrent()) return request;
    return nullptr;
}

void OnThreadGone(UserWord) {
    OsLockGuard hold(s_client.lock);
    for (Request* request : s_client.requests)
        if (request->thread == PropContextCurrent()) delete request;
}

// The dependency list.

bool LoadStoredList(uint32_t fileId) {
    ExeFileArchive* archive = FileGetArchiveObject(s_client.archive);
    ExeFileStream* file = ExeFileArchiveOpenFile(archive, fileId, 0, kFileRead);
    if (!file) return false;
    uint32_t size;
    const void* data = ExeFileArchiveGetData(file, size);
    const FcDepError error = FcDependencyListArrived({static_cast<const uint8_t*>(data), size});
    ExeFileReleaseData(data);
    ExeFileArchiveCloseFile(file);
    if (error == FcDepError::kNone) return true;
    LogPrintf(kLogProblem, "File %#x:%#x corrupt (%u)", fileId, kFcDependencyList, uint32_t(error));
    ExeFileArchiveRemove(archive, fileId);
    ExeFileArchiveRemove(archive, kFcDependencyList);
    return false;
}

// No file can be requested without the dependency list, so the list is requested even if it counts as missing.
int32_t OnListTimer(UserWord) {
    constexpr int32_t kRetryMs = 5000;
    OsLockGuard hold(s_client.lock);
    const uint32_t fileId = s_client.dependencyListId;
    if (s_client.items.Find(fileId)) return kRetryMs;  // the list has been requested already
    hold.Leave();
    const bool isLoaded = s_client.isListLoaded || LoadStoredList(fileId);  // may take a while, so without the lock
    hold.Enter();
    if (!isLoaded) {
        RequestFile({fileId, kFcDependencyList});
        s_client.isListRequested = true;
    }
    SendAndCompleteRequests();
    return isLoaded ? kExeTimerNever : kRetryMs;
}

// Loads the dependency list as soon as a server has named it and a request needs it.
void LoadList() {
    if (s_client.listTimer || !s_client.needsList || !s_client.dependencyListId) return;
    ExeTimerCreate(s_client.listTimer, OnListTimer, 0, 0, s_client.timerContext);
}

// Without a usable dependency list, the status is the same as without a server.
FcStatus GetStatus() {
    const bool isListMissing =
        s_client.isListRequested && !s_client.isListLoaded && !s_client.items.Find(s_client.dependencyListId);
    return isListMissing ? FcStatus::kNoServer : FcSrvGetStatus();
}

}  // namespace

// Events from the servers.

void FcServerChanged() {
    OsLockGuard hold(s_client.lock);
    FcSrvCurrent current = FcSrvGetCurrent();
    if (current.connection == s_client.connection) return;
    s_client.connection = current.connection;
    if (!s_client.inFlight.IsEmpty()) RemoveInFlight(0, s_client.inFlight.Count());
    Rescan();
    if (current.connection == 0) return;
    // The first server chooses the versions of the program and of the dependency list for the whole run.
    if (!s_client.clientProgramId) s_client.clientProgramId = current.clientProgramId;
    if (!s_client.dependencyListId) s_client.dependencyListId = current.dependencyListId;
    LoadList();
    SendAndCompleteRequests();
}

bool FcFileReceived(uint32_t connection, FcDownload&& download) {
    OsLockGuard hold(s_client.lock);
    if (connection != s_client.connection) return true;  // was requested, but from another server
    uint32_t index;
    ItemRef item = FindInFlight(download.fileId, index);
    if (!item) {
        LogPrintf(kLogProblem, "[FcApi] unexpected file %#x", download.fileId);
        return false;
    }
    FcArchiveDataArrived(std::move(download), item->olderId);
    if (!item->hasArrived) item->CountArrival(Item::Origin::kServer);  // a repeated file has been counted before
    RemoveInFlight(index, 1);
    SendAndCompleteRequests();
    return true;
}

void FcCancelReply(uint32_t connection, uint32_t fileId) {
    OsLockGuard hold(s_client.lock);
    if (connection != s_client.connection) return;
    // The server answers the first marker, so this is only about the requests before it.
    uint32_t marker = 0, current;
    while (marker < s_client.inFlight.Count() && s_client.inFlight[marker]) ++marker;
    // If the file hasn't arrived yet, the server goes on sending it, and has only dropped the requests after it.
    const bool isSending = FindInFlight(fileId, current) && current <= marker;
    const uint32_t first = isSending ? current + 1 : 0;
    const uint32_t end = std::min(marker + 1, s_client.inFlight.Count());
    RemoveInFlight(first, end - first);
    Rescan();
    SendRequests();
}

// Events from the store of received files (FcArchive.h).

void FcContinueRequests(bool hasStored) {
    OsLockGuard hold(s_client.lock);
    SendRequests();
    if (hasStored) CompleteRequests();
}

void FcFetchAgain(FcVersion version) {
    OsLockGuard hold(s_client.lock);
    Item* item = s_client.items.Find(version.fileId);
    if (!item) return FcArchiveStopExpecting(version.fileId);       // no request wants the file any more
    if (std::exchange(item->isRepeated, true)) FcSrvDropCurrent();  // damaged again: another server may do better
    Rescan();
    SendAndCompleteRequests();
}

FcDepError FcDependencyListArrived(std::span<const uint8_t> list) {
    if (const FcDepError error = FcDepLoad(list); error != FcDepError::kNone) return error;
    FcArchiveCleanup();
    OsLockGuard hold(s_client.lock);
    s_client.isListLoaded = true;
    return FcDepError::kNone;
}

// Functions for the game.

void FcStart(HArchive archive, uint32_t flags) {
    PropRegisterSlotDestroy(kPropFileRequests, OnThreadGone);
    s_client.archive = archive;
    s_client.timerContext = PropContextCreate(kPropEmpty);
    FcArchiveStart(FileGetArchiveObject(archive), s_client.timerContext);
    FcSrvStart(flags, s_client.timerContext);
}

void FcStop() {
    if (!s_client.archive) return;
    FcSrvStop();
    if (s_client.listTimer) ExeTimerDestroy(std::exchange(s_client.listTimer, nullptr), kExeTimerWait);
    FcArchiveStop();
    OsLockGuard hold(s_client.lock);
    s_client.inFlight.Clear();
    while (Request* request = s_client.requests.First()) delete request;
    PropContextDestroy(s_client.timerContext);
    s_client.archive = nullptr;
    s_client.connection = s_client.clientProgramId = s_client.dependencyListId = 0;
    s_client.needsList = s_client.isListRequested = s_client.isListLoaded = false;
    s_progress = {};
    FcDepClear();
}

uint32_t FcRequestFiles(std::span<const uint32_t> baseIds, uint32_t flags) {
    OsLockGuard hold(s_client.lock);
    EdCheck((flags & kGroupMask) <= kFcUrgent);
    s_client.needsList = true;
    Request* request = MakeRequest(flags);
    request->baseIds.Append(baseIds);
    Request* before = s_client.requests.First();
    while (before && before->Group() >= request->Group()) before = s_client.requests.Next(before);
    s_client.requests.InsertBefore(request, before);
    const uint32_t id = request->id;  // SendAndCompleteRequests may delete the request
    LoadList();
    SendAndCompleteRequests();
    return id;
}

uint32_t FcRequestClientUpdate() {
    OsLockGuard hold(s_client.lock);
    EdCheck(s_client.clientProgramId);
    uint32_t id = RequestFile({s_client.clientProgramId, kFcClientProgram})->id;
    SendAndCompleteRequests();
    return id;
}

void FcCancelRequest(uint32_t id) {
    OsLockGuard hold(s_client.lock);
    Request* request = FindRequest(id);
    if (!request) return;
    // During a replay, the game waits until every request that ended in the recording has ended here, too. A cancelled
    // request never would, so it is reported as done.
    if (request->eventContext && EvtIsPlayback()) EvtSignalRequest(request->eventContext, id);
    delete request;
    // Once nothing is wanted any more, the server is asked to drop the files that it hasn't sent yet.
    if (s_client.requests.IsEmpty() && s_client.connection) {
        s_client.inFlight.Add(nullptr);
        FcSrvSendCancelMarker(s_client.connection);
    }
    // Only files that are still requested keep their group: CompleteRequests checks them all, which raises them again.
    FcArchiveDemoteAll();
    CompleteRequests(Check::kAllItems);
}

bool FcHasFailedFiles(std::span<const uint32_t> baseIds, uint32_t flags) {
    return std::ranges::any_of(FilesOf(baseIds, flags), FcArchiveFileHasFailed);
}

FcStatus FcGetRequestStatus(uint32_t id) {
    OsLockGuard hold(s_client.lock);
    bool isRunning = id ? FindRequest(id) != nullptr : !s_client.requests.IsEmpty();
    return isRunning ? GetStatus() : FcStatus::kDone;
}

bool FcHasUrgentRequests() {
    OsLockGuard hold(s_client.lock);
    const Request* first = s_client.requests.First();
    return first && first->Group() == kFcUrgent;
}

FcStatus FcGetServerInfo(uint32_t& clientProgramId) {
    OsLockGuard hold(s_client.lock);
    clientProgramId = s_client.clientProgramId;
    return clientProgramId ? FcStatus::kDone : FcSrvGetStatus();
}

FcStatus FcGetProgress(FcProgress& progress) {
    OsLockGuard hold(s_client.lock);
    progress = s_progress;
    FcSrvTransfer transfer = FcSrvGetTransfer();
    progress.currentFileReceived = transfer.bytes;
    progress.currentFileSize = transfer.size;
    progress.totalReceived = transfer.totalReceived;
    progress.mayGrow = !s_client.clientProgramId;  // no server has answered yet
    for (Request* request : s_client.requests) progress.mayGrow |= !request->hasAllFiles;
    if (!s_client.clientProgramId || !s_client.requests.IsEmpty() || !s_client.items.IsEmpty()) return GetStatus();
    EdCheck(progress.totalFiles == progress.arrivedFiles && progress.totalFiles == progress.doneFiles);
    return FcStatus::kDone;
}

bool FcPumpMainThread() { return FcArchiveStoreOnGameThread(); }

void FcSetTransferMode(const FcTransferMode& mode) {
    FcArchiveSetThreshold(mode.minGroupToUnpack, mode.sparesComputer);
    FcSrvSetMode(mode.sparesLine);
}
