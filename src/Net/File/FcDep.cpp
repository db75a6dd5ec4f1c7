#include "Net/File/FcDep.h"

#include <unordered_set>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Pool.h"

namespace {

struct Record : FcVersion {
    uint32_t firstNeeded = 0;  // an index in s_list.needed
    uint32_t neededCount = 0;
    uint32_t expansion = 0;  // the latest expansion that visited this record
    HashNode<Record> node;
};

struct State {
    OsCriticalSection lock;
    Pool<Record> records;
    Hash<Record, &Record::node, &Record::baseId> byBaseId{2048, 65536};
    Array<uint32_t> needed;  // base ids; those of one record are next to each other
    uint32_t expansions = 0;
};
State& s_list = *new State;

// The list is a 0, then for each file {file id, base id, base ids of the files that it needs, 0}.
template <class OnRecord>
FcDepError Parse(ByteCursor list, OnRecord onRecord) {
    uint32_t format;
    if (!ByteCursorTake(list, format)) return FcDepError::kTooShort;
    if (format != 0) return FcDepError::kFormat;
    Array<uint32_t> needed;
    while (!list.empty()) {
        FcVersion version;
        if (!ByteCursorTake(list, version)) return FcDepError::kTooShort;
        if (version.fileId == 0) return FcDepError::kNoFileId;
        if (version.baseId == 0) return FcDepError::kNoBaseId;
        needed.Clear();
        for (;;) {
            uint32_t baseId;
            if (!ByteCursorTake(list, baseId)) return FcDepError::kNoEnd;
            if (baseId == 0) break;
            needed.Add(baseId);
        }
        onRecord(version, needed);
    }
    return FcDepError::kNone;
}

}  // namespace

FcDepError FcDepLoad(std::span<const uint8_t> list) {
    OsLockGuard hold(s_list.lock);
    FcDepClear();
    s_list.needed.Reserve(uint32_t(list.size() / sizeof(uint32_t)));
    std::unordered_set<uint32_t> names;  // no two files may have the same name in the archive
    auto claim = [&](uint32_t name) { return names.insert(name).second; };
    FcDepError error = Parse(list, [&](FcVersion version, const Array<uint32_t>& needed) {
        const bool isUnique = claim(version.baseId) && (version.fileId == version.baseId || claim(version.fileId));
        if (!isUnique)
            return LogPrintfOnce(kLogProblem, __FILE__, __LINE__, "Dependency list: %#x:%#x names two files",
                                 version.fileId, version.baseId);
        Record* record = s_list.records.Alloc();
        static_cast<FcVersion&>(*record) = version;
        record->firstNeeded = s_list.needed.Count();
        record->neededCount = needed.Count();
        s_list.byBaseId.Insert(record);
        s_list.needed.Append(needed);
    });
    if (error != FcDepError::kNone) FcDepClear();
    return error;
}

void FcDepClear() {
    OsLockGuard hold(s_list.lock);
    s_list.byBaseId.Clear();
    s_list.records.FreeAllMemory();
    s_list.needed.Free();
}

void FcDepExpand(Array<FcVersion>& files, bool withoutDependencies) {
    // A stack of the records to visit. A file waits below the files that it depends on.
    struct Step {
        Record* record;
        bool isReady;  // the files that it depends on have been added
    };
    Array<Step> steps;
    OsLockGuard hold(s_list.lock);
    uint32_t expansion = ++s_list.expansions;
    for (uint32_t i = files.Count(); i--;)  // backwards, so that the first file is on top
        if (Record* record = s_list.byBaseId.Find(files[i].baseId)) steps.Add(Step{.record = record, .isReady = false});
    files.Clear();

    while (!steps.IsEmpty()) {
        auto [record, isReady] = steps.Last();
        steps.RemoveLast();
        if (!isReady && record->expansion == expansion) continue;  // already visited; files may depend on each other
        record->expansion = expansion;
        if (isReady || withoutDependencies || record->neededCount == 0) {
            files.Add(*record);
            continue;
        }
        steps.Add(Step{.record = record, .isReady = true});
        // The last of these files ends up on top, so it is visited first.
        for (uint32_t i = 0; i < record->neededCount; ++i) {
            uint32_t baseId = s_list.needed[record->firstNeeded + i];
            if (Record* needed = s_list.byBaseId.Find(baseId))
                steps.Add(Step{.record = needed, .isReady = false});
            else  // the list lacks a file that this one needs
                LogPrintfOnce(kLogProblem, __FILE__, __LINE__, "FcDep (%#x, %#x:%#x)", baseId, record->fileId,
                              record->baseId);
        }
    }
}

void FcDepAllPairs(Array<FcVersion>& files) {
    OsLockGuard hold(s_list.lock);
    for (Record* record : s_list.byBaseId) files.Add(*record);
}

FcDepError FcDepParsePairs(std::span<const uint8_t> list, Array<FcVersion>& files) {
    return Parse(list, [&](FcVersion version, const Array<uint32_t>&) { files.Add(version); });
}
