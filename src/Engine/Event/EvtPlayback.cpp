// Replays recordings.

#include <algorithm>
#include <cstring>
#include <vector>

#include "Base/rtl/Product.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Str.h"
#include "Engine/Event/EvtContext.h"
#include "Host/HostFile.h"
#include "Platform/Path.h"

namespace {

template <class... Args>
[[noreturn]] void Refuse(const char* format, const Args&... args) {
    char text[kPathSize + 128];
    StrPrintfA(text, sizeof text, format, args...);
    EdAssert(text);
}

std::vector<std::byte> ReadFile(const char16_t* path) {
    HostFile file;
    if (HostFileOpen(PathToHost(path), HostFileAccess::kRead, file)) Refuse("Failed to open playback file '%S'", path);
    std::vector<std::byte> bytes(file.size);
    bytes.resize(std::max<int64_t>(HostFileRead(file.descriptor, bytes.data(), bytes.size(), 0), 0));
    HostFileClose(file.descriptor);
    return bytes;
}

// Returns whether the file request that was done at this point of the recording is now done in the replay, too. The
// recorded session may have made more requests, because it lacked more files; the replay doesn't wait for these.
bool IsRequestDone(EvtContext& context, const EvtRecord& record) {
    EvtNumber id;
    std::memcpy(&id, record.data, sizeof id);
    if (id.value > uint32_t(PropGet(kPropFileRequests))) return true;
    OsLockGuard hold(context.requestLock);
    bool isDone = context.doneRequests.contains(id.value);
    context.awaitedRequest = isDone ? 0 : id.value;
    return isDone;
}

// Replays one event. Returns false if it has to wait, or if the context is quitting.
bool Replay(EvtContext& context, const EvtRecord& record) {
    // Recordings may contain these types, but nothing handles them.
    constexpr EvtType kRetired[] = {EvtType{19}, EvtType{33}};
    if (std::ranges::count(kRetired, record.type)) return true;
    switch (record.type) {
        case EvtType::kQuit: return true;  // ignored: a replay only quits at the end of its recording
        case EvtType::kFrame:
            EvtDispatchQueued(context);
            if (context.isQuitting) return false;
            break;
        case EvtType::kRequestDone:
            if (!IsRequestDone(context, record)) return false;
            break;
        default: break;
    }
    constexpr bool kIsReplayed = true;
    EvtDispatchEvent(context, record, kIsReplayed);
    return true;
}

}  // namespace

void EvtPlaybackLoad(EvtQueue& playback, const char16_t* path) {
    std::vector<std::byte> file = ReadFile(path);
    EvtCursor cursor(file);
    uint32_t build;
    if (!EvtRecordReadHeader(cursor, build)) {
        if (!build) Refuse("Invalid playback file '%S'", path);
        Refuse("Incorrect build id for playback file '%S': found %u, expected %u", path, build, BuildNumber());
    }
    for (EvtRecord record; EvtRecordRead(cursor, record);)
        if (!EvtQueueAddMarked(playback, record.type, record.isFromLiveSession, {record.data, record.size}))
            return;  // nothing can follow the quit event
}

void EvtPlaybackRunFrame(EvtContext& context) {
    EvtQueueIter records(context.playback);
    for (EvtRecord record; records.Next(record);) {
        if (!Replay(context, record)) return records.PutBack();
        if (record.type == EvtType::kFrame) return;
    }
}
